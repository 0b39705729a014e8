// Stands on a film that isn't here yet: the server may need a minute to prepare it.

import "./preparing-film.css";

export function PreparingFilm() {
  return (
    <p className="preparing-film" role="status">
      Preparing the video…
    </p>
  );
}
