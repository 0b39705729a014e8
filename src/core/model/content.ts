// Photos and server files as the screens list and show them.

export type ContentRow = {
  key: string;
  name: string;
  /** In bytes. */
  size: number;
  /** As the server states it, unchecked. */
  mime?: string | undefined;
};

/** On the server. */
export type ContentFolder = { id: string; name: string };

export type ContentPage = {
  rows: ContentRow[];
  /** Only for the server's files and photos. */
  folders?: ContentFolder[] | undefined;
  more: boolean;
  nextOffset: number;
};

export type ContentSearch = { folder?: string; q?: string; offset?: number };

/** A photo that is open for viewing. */
export type PhotoView = {
  id: string;
  name: string;
  /** Of the original, in pixels. */
  width: number;
  height: number;
  mime: string;
  /** A private address. */
  url: string;
};
