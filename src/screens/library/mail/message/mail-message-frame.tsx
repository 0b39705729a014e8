// A letter with its layout, in a frame of its own. It can run nothing, reach nobody and lead
// nowhere; what it does to its frame, the window doesn't feel.

import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { LazyList } from "../../../editors/lazy-list";
import { zezavavRequest } from "../../../zezavav-request";
import { mailFrameDocument } from "./mail-frame-document";
import { messageLinks, type MailLink } from "./mail-links";
import "./mail-message-frame.css";
import { remoteImageUrls, type ImageSources } from "./remote-images";

/** The letter scrolls inside its frame, which shows that it has the keyboard. */
const scrollingStyle = `
  html, body { overflow: auto !important; }
  html { outline: none; }
  html:focus-visible::after { content: ""; position: fixed; inset: 0; border: 2px solid #2b58c4; border-radius: 7px; pointer-events: none; }
  body { padding: 12px; }`;

type MailMessageFrameProps = {
  /** Of the message. Each has a frame of its own. */
  id: string;
  html: string;
  /** Called with the web address that the user has chosen. */
  onLink: (address: string) => void;
  /** Remote pictures are loaded without being asked for. */
  autoImages: boolean;
};

export function MailMessageFrame({ id, html, onLink, autoImages }: MailMessageFrameProps) {
  const [sources, setSources] = useState<ImageSources>({});
  const [isLoading, setLoading] = useState(false);
  const [status, setStatus] = useState("");
  const wasAutomatic = useRef(false);
  const images = useMemo(() => remoteImageUrls(html), [html]);
  const links = useMemo(() => messageLinks(html), [html]);
  const letter = useMemo(() => mailFrameDocument(html, sources, scrollingStyle), [html, sources]);
  const known = Object.keys(sources).length;

  async function loadImages() {
    setLoading(true);
    try {
      const found = await zezavavRequest("mailImages", { id });
      setSources(found);
      const areAllThere = Object.keys(found).length >= images.length;
      setStatus(areAllThere ? "" : "Some images could not load.");
    } catch {
      setStatus("Message images could not load.");
    }
    setLoading(false);
  }

  const loadAutomatically = useEffectEvent(() => {
    if (wasAutomatic.current) return;
    wasAutomatic.current = true;
    void loadImages();
  });
  const isAutomatic = autoImages && images.length > 0;
  useEffect(() => {
    if (isAutomatic) loadAutomatically();
  }, [isAutomatic]);

  const loadButton = (action: string) => (
    <button type="button" disabled={isLoading} onClick={() => void loadImages()}>
      {isLoading ? "Loading images…" : action}
    </button>
  );
  return (
    <div className="mail-message">
      {images.length > known && (
        <p className="mail-images">
          {loadButton("Show images")}
          <span>Loading images contacts the sender’s image hosts.</span>
        </p>
      )}
      {status && <p role="status">{status}</p>}
      <iframe title="HTML message" sandbox="" referrerPolicy="no-referrer" srcDoc={letter} />
      {images.length > 0 && known > 0 && <p>{loadButton("Reload images")}</p>}
      {links.length > 0 && <MessageLinks links={links} onLink={onLink} />}
    </div>
  );
}

/** The label is the sender's, and must not change how the host reads behind it. */
function MessageLinks({ links, onLink }: { links: MailLink[]; onLink: (address: string) => void }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <details className="mail-links" onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary>Message links</summary>
      {isOpen && (
        <LazyList items={links} usualHeight={34}>
          {({ address, label, host }) => (
            <button
              key={address}
              type="button"
              className="quiet"
              title={address}
              onClick={() => onLink(address)}
            >
              <bdi>{label}</bdi>
              {" · "}
              <bdi>{host}</bdi>
            </button>
          )}
        </LazyList>
      )}
    </details>
  );
}
