// Photos, server files and templates, as the core uses them.

import type { ContentPage, ContentRow, ContentSearch, PhotoView } from "../model/content";
import type { DocumentModel } from "../model/document-model";
import type { TemplateEntry, TemplateList } from "../model/template";
import type { AddressAnswer, AddressRequest } from "../../shell/shell";

/** Bytes with a name that is safe to propose. */
export type ContentDownload = {
  bytes: Uint8Array;
  name: string;
  /** Of the connection that fetched them. Files of this computer belong to no account. */
  generation?: number;
  /** The file of this computer that they come from. */
  source?: string;
};

/** Asked before a copy appears. */
export type MayMake = (source: string, copy: string) => Promise<boolean>;

export interface ContentLibrary {
  browse(kind: "files" | "photos", search: ContentSearch): Promise<ContentPage>;
  localPhotos(options: { offset?: number }): ContentPage | Promise<ContentPage>;
  selectLocalPhoto(file: string): ContentRow;
  /** Answers the first page of local photos. Where `mayMake` refuses a copy, none follows. */
  importPhotos(files: string[], mayMake?: MayMake): ContentPage | Promise<ContentPage>;
  photo(key: string): Promise<PhotoView>;
  thumbnail(key: string): Promise<{ url: string }>;
  download(key: string): Promise<ContentDownload>;
  photoDownload(id: string): ContentDownload | Promise<ContentDownload>;
  /** Refuses when the account changed since the download. */
  save(download: ContentDownload, target: string): { path: string } | Promise<{ path: string }>;
  response(request: AddressRequest): Promise<AddressAnswer>;
}

export interface TemplateLibrary {
  /** Answers after about so many milliseconds with what is read by then. */
  list(options?: { within?: number }): TemplateList | Promise<TemplateList>;
  /** The file behind an id that begins "file:". */
  fileTemplatePath(id: string): string;
  get(id: string): Pick<TemplateEntry, "name"> & { model: DocumentModel };
  /** Answers the new template's id, or null where `mayMake` refuses its file. */
  save(
    name: string,
    model: DocumentModel,
    mayMake?: (file: string, name: string) => Promise<boolean>,
  ): Promise<string | null>;
}
