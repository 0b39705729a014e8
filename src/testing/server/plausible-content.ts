// What a household might keep on its server, so that people can try the window with it.

import path from "node:path";
import sharp from "sharp";
import { clip } from "./media";
import type { TestServer } from "./test-server";

const hour = 60 * 60 * 1000;
const day = 24 * hour;

export async function fillServer(server: TestServer): Promise<void> {
  const pictures = await Promise.all(scenes.map(paint));
  addFiles(server, pictures);
  addMail(server, pictures[0]);
  await addOrganizer(server);
  await addMedia(server);
}

type Scene = {
  name: string;
  sky: string;
  land: string;
  sun: string;
  height: number;
  isUpright?: true;
};

const scenes: Scene[] = [
  { name: "Morning on the lake", sky: "#f7c59f", land: "#2a6f7f", sun: "#fff1c9", height: 620 },
  { name: "Above the harbour", sky: "#8ecae6", land: "#1d5c63", sun: "#ffffff", height: 300 },
  { name: "Before the storm", sky: "#5c677d", land: "#33415c", sun: "#979dac", height: 420 },
  { name: "Wheat in July", sky: "#a9d6e5", land: "#e9b949", sun: "#fff8dc", height: 240 },
  { name: "Last light", sky: "#9d4edd", land: "#240046", sun: "#ff9e00", height: 760 },
  { name: "Snow on the pass", sky: "#caf0f8", land: "#f8f9fa", sun: "#fefae0", height: 360 },
  {
    name: "The old pier",
    sky: "#ffd6a5",
    land: "#6d597a",
    sun: "#ffadad",
    height: 540,
    isUpright: true,
  },
  { name: "Pines", sky: "#d8f3dc", land: "#1b4332", sun: "#f1faee", height: 200, isUpright: true },
];

/** Upright ones are stored lying on their side, as phones do. */
function paint({ sky, land, sun, height, isUpright }: Scene): Promise<Buffer> {
  const [width, tall] = isUpright ? [1200, 1800] : [1800, 1200];
  const horizon = tall * 0.62;
  const hills = `M0 ${horizon} Q${width / 4} ${horizon - 260} ${width / 2} ${horizon - 60} T${width} ${horizon - 120} V${tall} H0Z`;
  const picture = sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${tall}">
        <rect width="100%" height="100%" fill="${sky}"/>
        <circle cx="${width * 0.68}" cy="${height}" r="90" fill="${sun}"/>
        <path d="${hills}" fill="${land}" opacity="0.55"/>
        <rect y="${horizon}" width="100%" height="100%" fill="${land}"/>
      </svg>`,
    ),
  );
  return isUpright
    ? picture.rotate(270).withMetadata({ orientation: 6 }).jpeg().toBuffer()
    : picture.jpeg().toBuffer();
}

function addFiles({ files }: TestServer, pictures: Buffer[]): void {
  const workspace = "Tamwick Zezavav";
  const texts = {
    "Documents/Moving house.txt": "Boxes: 40\nVan: Saturday, 9 o'clock\nKeys: with Ada\n",
    "Documents/Recipes/Onion soup.txt":
      "Six onions, butter, a little flour.\nSlowly, for an hour.\n",
    "Documents/Recipes/Rye bread.txt": "500 g rye flour, 400 ml water, 10 g salt, and a night.\n",
    "Documents/Letters/To the landlord.txt": "Dear Mr Brook,\n\nthe heating is cold again.\n",
  };
  for (const [name, text] of Object.entries(texts)) files.save(`${workspace}/${name}`, text);
  for (const name of ["libreoffice.docx", "python-docx.docx"])
    files.save(`${workspace}/Documents/Samples/${name}`, {
      file: path.resolve("tests/fixtures/word", name),
    });
  files.save(`${workspace}/Videos/Test picture.mp4`, clip("film.mp4"));
  files.makeFolder(`${workspace}/Documents/Taxes`);
  // Beside the workspace: these are seen in the library, and never synced.
  scenes.forEach(({ name }, index) =>
    files.save(`Photos/${index < 5 ? "Summer" : "Winter"}/${name}.jpg`, pictures[index]),
  );
  files.save("Scans/Insurance 2025.txt", "Policy 4711, renewed.\n");
}

function addMail(server: TestServer, picture: Buffer): void {
  const { mail } = server;
  const ago = (time: number) => new Date(server.now() - time).toISOString();
  const weekly = "Harbour News <news@harbour.example>";
  for (let week = 230; week > 1; week -= 1)
    mail.receive({
      from_address: weekly,
      subject: `Harbour News, ${week} weeks ago`,
      body: "Tides, ferries and what was washed ashore.",
      created_at: ago(week * 7 * day),
    });
  mail.receive({
    from_address: weekly,
    subject: "Harbour News: the new ferry",
    body: "The new ferry sails from Monday.",
    html_body: `<style>.news { font-family: Georgia; color: #1d3557 }</style>
      <div class="news"><h1>The new ferry</h1>
      <p>It sails from <b>Monday</b>. <a href="https://harbour.example/timetable">Timetable</a></p>
      <img data-remote-src="https://harbour.example/ferry.jpg" alt="The ferry at the pier" width="400"></div>`,
    created_at: ago(2 * day),
  });
  mail.receive(
    {
      from_address: '"Winter, Ada" <ada@example.com>',
      subject: "Photos from the lake",
      body: "Here is the first one. The others are on the server.\n\nAda",
      created_at: ago(5 * hour),
    },
    [{ name: "Morning on the lake.jpg", content: picture }],
  );
  mail.receive({
    from_address: "Tom Brook <tom@example.com>",
    subject: "Re: The heating",
    body: "Somebody will come on Thursday between 8 and 12.\n\nTom Brook",
    created_at: ago(hour),
  });
  mail.receive({
    folder: "spam",
    from_address: "Prize Office <winner@prizes.example>",
    subject: "You have won!!!",
    body: "Send us your bank details at once.",
    created_at: ago(3 * hour),
  });
  mail.providerFolders.set("provider:Projects/Garden", "Projects / Garden");
  mail.receive({
    folder: "provider:Projects/Garden",
    subject: "Seeds for spring",
    body: "Peas, beans and marigolds have arrived.",
    created_at: ago(9 * day),
  });
  mail.shareLocations({ name: "Ada", location: "Home" }, { name: "Tom", location: "Office" });
}

async function addOrganizer(server: TestServer): Promise<void> {
  const { organizer } = server;
  const people = [
    { id: "ada", name: "Ada Winter", email: "ada@example.com", phone: "+44 1632 960001" },
    { id: "tom", name: "Tom Brook", email: "tom@example.com", phone: "", business: "Brook Homes" },
    { id: "mia", name: "Mia Larsen", email: "mia@example.com", phone: "+44 1632 960003" },
  ];
  for (const person of people) organizer.save("contacts", { notes: "", ...person });
  organizer.addPhoto("ada", await coverOf("A", "#e07a5f"));

  const today = new Date(server.now()).setHours(0, 0, 0, 0);
  const at = (days: number, hours: number) =>
    new Date(today + days * day + hours * hour).toISOString();
  const midnight = (days: number) => `${at(days, 12).slice(0, 10)}T00:00:00.000Z`;
  const event = { description: "", all_day: false, color: "#3b82f6" };
  for (let week = -3; week <= 8; week += 1)
    organizer.save("calendar", {
      ...event,
      title: "Choir",
      series_id: "choir",
      location: "Town hall",
      start_time: at(week * 7 + 1, 19),
      end_time: at(week * 7 + 1, 21),
    });
  organizer.save("calendar", {
    ...event,
    title: "Dentist",
    start_time: at(0, 15),
    end_time: at(0, 16),
  });
  organizer.save("calendar", {
    ...event,
    title: "At the lake",
    all_day: true,
    color: "#10b981",
    start_time: midnight(4),
    end_time: midnight(7),
  });
  organizer.connectedCalendar.push({
    ...event,
    id: "connected-1",
    title: "Bin collection",
    start_time: at(2, 7),
    end_time: at(2, 8),
    external: true,
    readOnly: true,
  });

  const task = { description: "", status: "pending", priority: "medium", due_date: null };
  organizer.save("tasks", {
    ...task,
    title: "Order firewood",
    due_date: at(3, 12),
    priority: "high",
  });
  organizer.save("tasks", { ...task, title: "Sort the photos", status: "in_progress" });
  organizer.save("tasks", { ...task, title: "Return library books", due_date: at(-2, 12) });
  organizer.connectTask({ id: "errand-1", title: "Buy stamps" });
}

async function addMedia({ media }: TestServer): Promise<void> {
  const album = { artist: "The Three Notes", album: "Do, Mi, Sol" };
  const cover = await coverOf("♪", "#3d405b");
  const songs = ["mp3", "m4a", "aac", "ogg", "opus", "flac", "wav"].map((kind, index) =>
    media.addSong(
      { ...album, title: `Study no. ${index + 1} (${kind})` },
      clip(`song.${kind}`),
      cover,
    ),
  );
  media.addSong({ ...album, title: "Study no. 8, converted", plays: "converted" });
  media.addPlaylist("music", "For the kitchen", songs.slice(0, 4));

  const film = (title: string, color: string) => coverOf(title.slice(0, 1), color);
  const harbour = media.addFilm(
    { title: "Harbour", description: "A test picture, as a file.", position: 2 },
    clip("film.mp4"),
    await film("Harbour", "#457b9d"),
  );
  media.addFilm(
    { title: "Estuary", description: "The same in two qualities.", plays: "stream", duration: 6 },
    clip("film.mp4"),
    await film("Estuary", "#2a9d8f"),
  );
  media.addFilm(
    { title: "Lighthouse", description: "Ready after a minute.", plays: "prepared" },
    clip("film.mp4"),
    await film("Lighthouse", "#e63946"),
  );
  media.addFilm(
    { title: "Mia's birthday", category: "home", source: "documents" },
    clip("film.webm"),
    await film("Mia", "#f4a261"),
  );
  const series = { showId: "tides", show: "Tides", category: "series", season: 1 } as const;
  const seriesCover = await film("Tides", "#264653");
  for (const [index, title] of ["Flow", "Slack water", "Ebb"].entries())
    media.addFilm({ ...series, title, episode: index + 1 }, clip("film.mp4"), seriesCover);
  media.addPlaylist("video", "For Sunday", [harbour]);
}

function coverOf(letter: string, color: string): Promise<Buffer> {
  const cover = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400">
    <rect width="100%" height="100%" fill="${color}"/>
    <text x="50%" y="64%" font-size="200" font-family="sans-serif" fill="#fff" text-anchor="middle">${letter}</text>
  </svg>`;
  return sharp(Buffer.from(cover)).png().toBuffer();
}
