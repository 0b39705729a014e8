// What OpenDocument spreadsheets call their elements.

export const ods = {
  office: "urn:oasis:names:tc:opendocument:xmlns:office:1.0",
  table: "urn:oasis:names:tc:opendocument:xmlns:table:1.0",
  text: "urn:oasis:names:tc:opendocument:xmlns:text:1.0",
  style: "urn:oasis:names:tc:opendocument:xmlns:style:1.0",
  number: "urn:oasis:names:tc:opendocument:xmlns:datastyle:1.0",
  look: "urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0",
  calculator: "urn:org:documentfoundation:names:experimental:calc:xmlns:calcext:1.0",
} as const;
