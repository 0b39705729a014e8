// Answers the private addresses of the application window: its own pages, and the
// pictures and media that the services hold.

import { readFile, stat } from "node:fs/promises";
import path from "node:path";
import type { AddressAnswer, AddressHandler, AddressRequest } from "../../shell/shell";
import type { Services } from "../services/services";

const contentTypes = new Map([
  [".html", "text/html"],
  [".js", "text/javascript"],
  [".css", "text/css"],
  [".png", "image/png"],
  [".svg", "image/svg+xml"],
  [".woff2", "font/woff2"],
  [".ttf", "font/ttf"],
]);

const policy = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' tamwick://zezavav/mail-image/ data: blob:",
  "font-src 'self'",
  "media-src 'self' blob:",
  "connect-src 'self'",
  "object-src 'none'",
  "frame-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

/** What a page could ask a person or a device for. The application uses none of it. */
const refusedFeatures = [
  "accelerometer",
  "bluetooth",
  "camera",
  "display-capture",
  "geolocation",
  "gyroscope",
  "hid",
  "idle-detection",
  "local-fonts",
  "magnetometer",
  "microphone",
  "midi",
  "payment",
  "publickey-credentials-get",
  "screen-wake-lock",
  "serial",
  "storage-access",
  "usb",
  "window-management",
  "xr-spatial-tracking",
];

const notFound: AddressAnswer = { status: 404, body: "Not found" };

export function handleAppProtocol(services: Services, pagesFolder: string): AddressHandler {
  const routes: [prefix: string, answer: (request: AddressRequest) => Promise<AddressAnswer>][] = [
    ["/mail-image/", (request) => services.mailImages.response(request)],
    ["/artwork/", (request) => services.artwork(request)],
    ["/photo/", (request) => services.contentLibrary.response(request)],
    ["/thumbnail/", (request) => services.contentLibrary.response(request)],
    ["/server-media/", (request) => services.serverMedia.response(request)],
    ["/media/", (request) => services.media.response(request)],
  ];

  return async (request) => {
    const { protocol, host, pathname } = new URL(request.address);
    if (protocol !== "tamwick:" || host !== "zezavav") return notFound;
    const route = routes.find(([prefix]) => pathname.startsWith(prefix));
    if (route) return route[1](request);
    return request.method === "GET" ? pageFile(pagesFolder, pathname) : notFound;
  };
}

/** A file of the application's own pages, which can reach nothing but their own addresses. */
export async function pageFile(folder: string, pathname: string): Promise<AddressAnswer> {
  const file = fileInside(folder, pathname);
  if (!file || !(await isRegularFile(file))) return notFound;
  return {
    status: 200,
    headers: {
      "Content-Type": contentTypes.get(path.extname(file)) ?? "application/octet-stream",
      "Content-Security-Policy": policy,
      // For the frame in which paper is laid out: it has no origin.
      "Access-Control-Allow-Origin": "null",
      "Permissions-Policy": refusedFeatures.map((feature) => `${feature}=()`).join(", "),
    },
    body: await readFile(file),
  };
}

function fileInside(folder: string, pathname: string): string | undefined {
  try {
    const file = path.join(folder, decodeURIComponent(pathname));
    return file.startsWith(folder + path.sep) && !file.includes("\0") ? file : undefined;
  } catch {
    return undefined; // a percent sign that stands for nothing
  }
}

async function isRegularFile(file: string): Promise<boolean> {
  return stat(file).then(
    (found) => found.isFile(),
    () => false,
  );
}
