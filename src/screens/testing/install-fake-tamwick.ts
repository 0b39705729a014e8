// Puts the fake main process into a page that a plain browser shows. In the
// browser's console, `tamwick` then also takes what only the fake has.

import { fakeTamwick } from "./fake-tamwick";

if (!("tamwick" in window)) Object.assign(window, { tamwick: fakeTamwick() });
