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
};

export interface ContentLibrary {
  browse(kind: "files" | "photos", search: ContentSearch): Promise<ContentPage>;
  localPhotos(options: { offset?: number }): ContentPage | Promise<ContentPage>;
  selectLocalPhoto(file: string): ContentRow;
  /** Answers the first page of local photos. */
  importPhotos(files: string[]): ContentPage | Promise<ContentPage>;
  photo(key: string): Promise<PhotoView>;
  thumbnail(key: string): Promise<{ url: string }>;
  download(key: string): Promise<ContentDownload>;
  photoDownload(id: string): ContentDownload | Promise<ContentDownload>;
  /** Refuses when the account changed since the download. */
  save(download: ContentDownload, target: string): { path: string } | Promise<{ path: string }>;
  response(request: AddressRequest): Promise<AddressAnswer>;
}

export interface TemplateLibrary {
  list(): TemplateList | Promise<TemplateList>;
  /** The file behind an id that begins "file:". */
  fileTemplatePath(id: string): string;
  get(id: string): Pick<TemplateEntry, "name"> & { model: DocumentModel };
  /** Answers the new template's id. */
  save(name: string, model: DocumentModel): Promise<string>;
}
