import type { ConnectionView } from "../../../../core/model/connection-view";

/** What the pairing permits. Nothing without one. */
export function PairingAccessNotice({ connection }: { connection: ConnectionView }) {
  if (!connection.paired) return null;
  return (
    <section className="pairing-access" role="status" aria-label="Pairing access">
      {connection.libraryAccess ? (
        <>
          <strong>Access: Tamwick Zezavav</strong>
          <p>
            This pairing allows file synchronization and your permitted Mail, Photos, Music and
            Video libraries.
          </p>
        </>
      ) : (
        <>
          <strong>Access: File Sync only</strong>
          <p>
            This pairing allows file synchronization only. For Mail, Photos, Music and Video,
            generate a Tamwick Zezavav pairing code in your server’s Settings and pair again.
          </p>
        </>
      )}
    </section>
  );
}
