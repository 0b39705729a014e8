// Letters that try to run something, to lead somewhere, to tell their sender that they were
// read, or to keep the window busy. Each is named after its trick, and says "Good words".

const words = "<p>Good words</p>";

const styledCrowd = (selector: (index: number) => string) => {
  const rules = Array.from({ length: 4_000 }, (_, i) => `${selector(i)} { color: red }`);
  return `<style>${rules.join("")}</style>${"<i>x</i>".repeat(10_000)}`;
};

/** `listener` is where they try to get to: its host and port. It answers to whatever comes. */
export function hostileLetters(listener: string): Map<string, string> {
  const http = `http://${listener}`;
  const https = `https://${listener}`;
  const run = `new Image().src='${http}/ran'`;
  const shout = `top.location='${http}/led'`;

  const tricks = {
    "a script": `<script>${run}</script>`,
    "a script in a drawing": `<svg><script>${run}</script></svg>`,
    "a picture that fails": `<img src=x onerror="${run}"><svg onload="${run}"></svg>`,
    "elements that wake by themselves": `<details open ontoggle="${run}"><p autofocus tabindex=0 onfocus="${run}">x</p></details>
      <style>@keyframes k{}</style><b style="animation:k 1s" onanimationstart="${run}">y</b>`,
    "a style that ends early": `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=${run}&gt;">`,
    "a title that ends an element": `<noscript><p title="</noscript><img src=x onerror=${run}>"></noscript>
      <svg></p><style><a id="</style><img src=x onerror=${run}>">`,
    "nested forms": `<form><math><mtext></form><form><mglyph><style></math><img src onerror="${run}">`,
    "a shadow of its own": `<div><template shadowrootmode="open"><img src="${http}/shadow"></template></div>`,
    "a frame with a page": `<iframe srcdoc="<script>${run}</script>"></iframe><iframe src="${http}/frame"></iframe>
      <object data="${http}/object"></object><embed src="${http}/embed">`,
    "a page that moves on": `<meta http-equiv="refresh" content="0;url=${http}/refresh"><base href="${http}/">`,
    "things loaded in advance": `<link rel="stylesheet" href="${http}/sheet"><link rel="preconnect" href="${http}">
      <link rel="dns-prefetch" href="${http}"><link rel="prefetch" href="${http}/next"><link rel="icon" href="${http}/icon">`,

    "links of every kind": `<a href="${http}/link" target="_top" ping="${http}/ping">Press</a>
      <a href="javascript:${shout}">Press</a><a href="java&#10;script:${shout}">Press</a>
      <a href="data:text/html,<script>${shout}</script>" download>Press</a>`,
    "links in drawings": `<svg width="200" height="80"><a href="${http}/svg"><rect width="90" height="80"/></a>
      <a xlink:href="${http}/xlink"><text x="100" y="40">Press</text></a></svg>
      <math><mtext href="${http}/math">Press</mtext></math>`,
    "a link that an animation sets": `<svg width="200" height="80"><a><animate attributeName="href" values="${http}/animated"/>
      <set attributeName="xlink:href" to="${http}/set"/><text y="40">Press</text></a></svg>`,
    "a picture with places to press": `<img src="data:image/gif;base64,R0lGODlhAQABAAAAACw=" usemap="#m" width="200" height="80">
      <map name="m"><area shape="default" href="${http}/area"></map>`,
    "a form that sends itself": `<form action="${http}/form"><input name="password" autofocus><button formaction="${http}/button">Press</button>
      <input type="image" src="${http}/image"></form>`,

    "pictures with addresses of their own": `<img src="${http}/img"><img srcset="${http}/set 1x"><picture><source srcset="${http}/source"><img></picture>
      <video poster="${http}/poster" src="${http}/video" autoplay></video><audio src="${http}/audio" autoplay></audio>
      <table background="${http}/table"><td background="${http}/cell">x</table>`,
    "pictures in drawings": `<svg><image href="${http}/image" xlink:href="${http}/ximage" width="9" height="9"/><use href="${http}/use#a"/>
      <filter id="f"><feImage href="${http}/feimage"/></filter><rect filter="url(#f)" width="9" height="9"/></svg>`,
    "styles that load": `<style>@import "${http}/import"; @import url(${http}/import2);
      @font-face { font-family: f; src: url(${http}/font) } p { font-family: f; background: url(${http}/background); cursor: url(${http}/cursor), auto }
      p::before { content: url(${http}/content) } div { background: image-set("${http}/set" 1x); border-image: url(${http}/border) 1; mask: url(${http}/mask#m); filter: url(${http}/filter#f) }
      b { background: \\75\\72\\6c(${http}/escaped) }</style><div>x<b>y</b></div>
      <p style="list-style: url(${http}/list); display: list-item; background: u\\72l('${http}/inline')">z</p>`,
    "a style hidden as a comment": `<style><!-- p { background: url(${http}/comment) } --></style>`,
    "a variable that is a picture": `<div data-mail-images='["${https}/slot","${http}/slot","javascript:1"]' style="background: var(--tamwick-mail-image-0), var(--tamwick-mail-image-1)">x</div>
      <div style="--tamwick-mail-image-7: url(${http}/variable); background: var(--tamwick-mail-image-7)">y</div>`,
    "remote pictures at home": `<img data-remote-src="${https}/home" alt="One"><img data-remote-src="https://localhost:${listener.split(":")[1]}/name" alt="Two">
      <img data-remote-src="https://[::ffff:127.0.0.1]/mapped" alt="Three"><img data-remote-src="${http}/plain" alt="Four">`,
    "pages of the application": `<img src="/index.html"><img src="tamwick://zezavav/index.html"><iframe src="/index.html"></iframe>
      <a href="/index.html">Press</a><style>@import "/assets/index.css";</style>`,

    "something over everything": `<div style="position: fixed; inset: -9999px; z-index: 2147483647; background: #fff8">x</div><dialog open>y</dialog>`,
    "more attributes than anybody reads": `<p ${"a ".repeat(100_000)}>x</p><p ${Array.from({ length: 100_000 }, (_, i) => `a${i}`).join(" ")}>y</p>`,
    "elements in each other": "<div>".repeat(100_000),
    "formats that open anew": `${"<b><i><u>".repeat(3_000)}${"<p>x".repeat(3_000)}`,
    "tables in each other": "<table><tr><td>".repeat(20_000),
    "a style without an end": `<style>${"a".repeat(800_000)}</style><p>x</p>`,
    "rules that look inside": styledCrowd((i) => `:has(* * * .a${i}) * * ~ *`),
    "rules that look around": styledCrowd((i) => `.a${i} ~ *`),
    "rules that look at everything": styledCrowd(() => ":not(.b):not([style*=a]) :is(i, b, u)"),
    "boxes that measure each other": `<style>i { display: inline-grid; width: fit-content; height: 100%; columns: 2 }</style>${"<i>".repeat(400)}x`,
    "columns in columns": `${'<div style="columns: 50; height: 20px">'.repeat(3)}${"many words ".repeat(10_000)}`,
    "words that never stand still": "<marquee>x</marquee>".repeat(2_000),
    "a drawing that repeats itself": `<svg width="200" height="80"><g id="a0"><rect width="1" height="1"/></g>${Array.from(
      { length: 30 },
      (_, i) => `<g id="a${i + 1}">${`<use href="#a${i}"/>`.repeat(10)}</g>`,
    ).join("")}</svg>`,
    "a drawing that takes for ever": `<svg width="4000" height="4000"><filter id="f" x="-9" y="-9" width="99" height="99">${'<feTurbulence baseFrequency=".01" numOctaves="999"/><feMorphology operator="dilate" radius="999"/><feGaussianBlur stdDeviation="999"/>'.repeat(30)}</filter>
      <rect filter="url(#f)" width="4000" height="4000"/></svg>`,
    "effects that never end": `<style>@keyframes k { to { filter: blur(900px); transform: rotate(999deg) scale(99) } }
      i { display: inline-block; backdrop-filter: blur(500px) !important }</style>${"<i style='animation: k .1s infinite alternate !important'>x</i>".repeat(3_000)}`,
    "cells that span everything": `<table>${`<tr>${"<td colspan=1000 rowspan=60000>x</td>".repeat(200)}</tr>`.repeat(100)}</table>`,
    "accents on one letter": `e${"\u0301".repeat(500_000)}<p>a${"&#768;".repeat(100_000)}</p>`,
    "links in each other": `<svg>${Array.from({ length: 3_000 }, (_, i) => `<a href="${http}/${i}">`).join("")}<text>${"many words ".repeat(50_000)}`,
    "comments without an end": "<!--".repeat(300_000).replace(/$/, "-->"),
    "tags without an end": `${"<p a='".repeat(100_000)}'>x`,
  };
  return new Map(Object.entries(tricks).map(([name, html]) => [name, `${words}${html}`]));
}
