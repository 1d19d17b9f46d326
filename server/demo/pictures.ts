/** Returns a picture with the light and the darker edges of a photo. */
const scene = (background: string, shapes: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 960 640" width="720" height="480" stroke-linecap="round" stroke-linejoin="round">
    <defs>
      <radialGradient id="light" cx=".35" cy=".25" r=".95">
        <stop offset="0" stop-color="#fff" stop-opacity=".38"/><stop offset=".5" stop-color="#fff" stop-opacity="0"/>
        <stop offset="1" stop-color="#1b2030" stop-opacity=".34"/>
      </radialGradient>
      <linearGradient id="metal" x2="0" y2="1">
        <stop offset="0" stop-color="#eef2f4"/><stop offset=".45" stop-color="#a9b4bb"/><stop offset="1" stop-color="#6f7b84"/>
      </linearGradient>
      <linearGradient id="dusk" x2="0" y2="1"><stop offset="0" stop-color="#35477a"/><stop offset="1" stop-color="#f0a77c"/></linearGradient>
      <linearGradient id="sky" x2="0" y2="1"><stop offset="0" stop-color="#8fc6e8"/><stop offset="1" stop-color="#eef6f3"/></linearGradient>
      <radialGradient id="glow"><stop offset="0" stop-color="#ffe9a8" stop-opacity=".95"/><stop offset="1" stop-color="#ffe9a8" stop-opacity="0"/></radialGradient>
    </defs>
    <rect width="960" height="640" fill="${background}"/>${shapes}<rect width="960" height="640" fill="url(#light)"/></svg>`

const range = (count: number, shape: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => shape(at)).join('')

const tiles = (color: string, size: number) =>
  `<path stroke="${color}" stroke-width="4" d="${range(Math.ceil(960 / size), at => `M${at * size} 0v640`)}${range(Math.ceil(640 / size), at => `M0 ${at * size}h960`)}"/>`

const plant = (x: number, y: number, size: number) =>
  `<g transform="translate(${x} ${y}) scale(${size})"><g fill="#4f8a5b"><ellipse cx="-26" cy="-58" rx="13" ry="40" transform="rotate(-32 -26 -58)"/>
   <ellipse cx="26" cy="-58" rx="13" ry="40" transform="rotate(32 26 -58)"/><ellipse cy="-74" rx="14" ry="48" fill="#66a36c"/></g>
   <path fill="#b8694a" d="M-32-24h64l-9 48h-46z"/></g>`

/** SVG pictures, by the names of the attachments. */
export const pictures: Record<string, string> = {
  'tap in 214.jpg': scene(
    '#d3e3e4',
    `${tiles('#bfd3d5', 160)}<path fill="#f9fbfb" d="M120 430h720l-60 150q-10 60-80 60H260q-70 0-80-60z"/><ellipse cx="480" cy="432" rx="360" ry="44" fill="#e7eeee"/>
     <ellipse cx="480" cy="440" rx="310" ry="32" fill="#c6d5d7"/><path fill="none" stroke="url(#metal)" stroke-width="46" d="M360 420V240q0-70 70-70h60q70 0 70 70v30"/>
     <rect x="318" y="398" width="84" height="34" rx="14" fill="url(#metal)"/><path stroke="url(#metal)" stroke-width="26" d="M360 214l-92-40"/>
     <path fill="#3f8fc6" d="M560 318q30 44 0 62-30-18 0-62z"/><ellipse cx="560" cy="438" rx="46" ry="8" fill="none" stroke="#7fb0cf" stroke-width="5"/>`,
  ),
  'pool.jpg': scene(
    '#dcecee',
    `<path fill="#e9e2d2" d="M0 300h960v340H0z"/><path fill="#2f9cc4" d="M120 350h720l120 290H0z"/><path fill="#5bb9d6" d="M120 350h720l24 58H96z"/>
     <path fill="none" stroke="#fff" stroke-opacity=".6" stroke-width="7" d="M180 470q50-22 100 0t100 0 100 0M420 560q50-22 100 0t100 0 100 0"/>
     ${range(4, at => `<circle cx="${255 + at * 150}" cy="378" r="17" fill="${at === 2 ? '#31505f' : '#fff6c9'}"/>${at === 2 ? '' : `<circle cx="${255 + at * 150}" cy="378" r="60" fill="url(#glow)"/>`}`)}
     <path fill="#a9cbd6" d="M60 40h250v190H60zM355 40h250v190H355zM650 40h250v190H650z"/>${plant(60, 320, 1.2)}${plant(905, 320, 1.2)}`,
  ),
  'winter garden.jpg': scene(
    'url(#sky)',
    `<path fill="#86b07c" d="M0 300q240-70 480-20t480-10v200H0z"/><path fill="#d8c3a0" d="M0 440h960v200H0z"/>
     <path fill="none" stroke="#fbfaf5" stroke-width="16" d="M0 120h960M160 0v440M480 0v440M800 0v440M0 440h960"/>
     ${plant(70, 500, 1.7)}${plant(900, 500, 1.7)}<path fill="#7a5a3c" d="M455 500h50v130h-50z"/><ellipse cx="480" cy="480" rx="300" ry="72" fill="#fffdf8"/>
     <ellipse cx="480" cy="474" rx="100" ry="26" fill="#eceff0"/><path fill="#d99a4e" d="M410 468q30-52 70-14 40-38 70 14-70 26-140 0z"/>
     <path fill="#fff" stroke="#c9d2d5" stroke-width="5" d="M262 430h74q-4 50-37 50t-37-50z"/><ellipse cx="299" cy="431" rx="35" ry="9" fill="#5b3a26"/>
     <path fill="#f39a3d" d="M640 412h50l-7 76h-36z"/><circle cx="480" cy="400" r="16" fill="#d8607a"/><circle cx="456" cy="412" r="13" fill="#f0b3c0"/><circle cx="504" cy="412" r="13" fill="#f0b3c0"/>`,
  ),
  'corridor, third floor.jpg': scene(
    '#efe6d8',
    `<path fill="#7f3542" d="M0 640l360-250h240l360 250z"/><path fill="#fbf6ea" d="M360 390V170h240v220z"/><path fill="#dfd2bd" d="M0 640V0l360 170v220zM960 640V0L600 170v220z"/>
     <path fill="#8d6846" d="M70 590V150l130 50v302zM890 590V150l-130 50v302zM258 462V222l62 20v178zM702 462V222l-62 20v178z"/>
     <g transform="translate(380 250)"><rect width="230" height="250" rx="12" fill="#5d7f8e"/><path fill="#fff" d="M18 26h194v46H18z"/><path fill="#e9f1f4" d="M18 84h194v46H18z"/>
     <path fill="#fff" d="M18 142h194v46H18z"/><path stroke="#46616d" stroke-width="5" d="M18 49h194M18 107h194M18 165h194"/><circle cx="40" cy="262" r="22" fill="#30363c"/>
     <circle cx="190" cy="262" r="22" fill="#30363c"/><path stroke="#c8332b" stroke-width="14" d="M214 236h40"/></g>`,
  ),
  'shower door 118.jpg': scene(
    '#cfdfdc',
    `${tiles('#bccfcb', 120)}<path fill="#aebfbb" d="M0 560h960v80H0z"/><path stroke="url(#metal)" stroke-width="16" d="M250 30v540"/>
     <path fill="#f4fbfb" fill-opacity=".55" stroke="#8fa3a5" stroke-width="9" d="M262 60l400 46-46 470-372-34z"/><path stroke="#fff" stroke-opacity=".8" stroke-width="14" d="M350 130l-16 250M392 134l-8 120"/>
     <rect x="226" y="96" width="66" height="50" rx="8" fill="url(#metal)"/><g transform="rotate(24 260 470)"><rect x="226" y="446" width="66" height="50" rx="8" fill="url(#metal)"/></g>
     <circle cx="284" cy="512" r="8" fill="#444c50"/><path fill="none" stroke="url(#metal)" stroke-width="16" d="M610 300v90"/><circle cx="810" cy="110" r="52" fill="url(#metal)"/>`,
  ),
  'bedside light 412.jpg': scene(
    '#c9b8a0',
    `<path fill="#6a4a38" d="M0 250h560v390H0z"/><path fill="#fdfbf6" d="M0 400q280-50 560 0v240H0z"/><path fill="#fff" stroke="#e3ddcf" stroke-width="5" d="M110 330q160-40 330 0 20 70 0 112-170 30-330 0-20-60 0-112z"/>
     <path fill="#8d6243" d="M640 460h260v180H640z"/><path stroke="#6a4a38" stroke-width="6" d="M640 545h260"/><circle cx="770" cy="300" r="230" fill="url(#glow)" opacity=".55"/>
     <path fill="#f3dfae" d="M700 220h140l40 130H660z"/><path stroke="#c59a4a" stroke-width="16" d="M770 354v84"/><ellipse cx="770" cy="450" rx="56" ry="13" fill="#c59a4a"/>
     <path fill="none" stroke="#7a5a2a" stroke-width="8" d="M640 190l-34-26M770 176v-40M900 190l34-26"/>`,
  ),
  'lift buttons.jpg': scene(
    '#8b959c',
    `<rect x="300" y="40" width="360" height="560" rx="26" fill="url(#metal)"/><rect x="370" y="80" width="220" height="84" rx="10" fill="#1d2429"/>
     <path fill="none" stroke="#f0693e" stroke-width="12" d="M455 102h40l-24 42"/>${range(6, at => {
       const [x, y] = [410 + (at % 2) * 140, 240 + Math.floor(at / 2) * 120]
       const isDark = at === 3
       return `<circle cx="${x}" cy="${y}" r="44" fill="#f6f8f9" stroke="${isDark ? '#5c666d' : '#ffcf5c'}" stroke-width="10"/>
         <text x="${x}" y="${y + 16}" font-family="sans-serif" font-size="46" text-anchor="middle" fill="${isDark ? '#8a949a' : '#2a3238'}">${at + 1}</text>`
     })}`,
  ),
  'air conditioning 305.jpg': scene(
    '#e8e2d6',
    `<rect x="170" y="130" width="620" height="190" rx="26" fill="#fbfcfc" stroke="#ccd3d5" stroke-width="6"/><path stroke="#c2cacd" stroke-width="9" d="M210 270h540M210 292h540"/>
     <circle cx="740" cy="180" r="9" fill="#e2574c"/><path fill="none" stroke="#7fb1cd" stroke-width="10" d="M300 360q-24 44 0 88t0 88M480 360q-24 44 0 88t0 88M660 360q-24 44 0 88t0 88"/>
     <path fill="none" stroke="#a04a3c" stroke-width="10" d="M828 170q36 50 0 108M870 140q60 84 0 168M132 170q-36 50 0 108M90 140q-60 84 0 168"/>`,
  ),
  'key card reader.jpg': scene(
    '#7a5236',
    `<path stroke="#64422b" stroke-width="7" d="M120 0v640M860 0v640"/><rect x="380" y="110" width="200" height="330" rx="30" fill="#2b3137"/><rect x="410" y="150" width="140" height="16" rx="8" fill="#0f1316"/>
     <circle cx="480" cy="220" r="15" fill="#f2b134"/><circle cx="480" cy="220" r="50" fill="url(#glow)" opacity=".6"/><path fill="none" stroke="url(#metal)" stroke-width="34" d="M480 360h190"/>
     <circle cx="480" cy="360" r="42" fill="url(#metal)"/><g transform="rotate(-8 480 60)"><rect x="424" y="10" width="112" height="150" rx="10" fill="#f6f3ea"/><path fill="#0b6b62" d="M424 50h112v30H424z"/></g>`,
  ),
  'chair in the bar.jpg': scene(
    '#cbb89a',
    `<path fill="#7d5a3f" d="M0 440h960v200H0z"/><path stroke="#6a4a33" stroke-width="5" d="M0 500h960M0 570h960"/><path fill="none" stroke="#3c2a20" stroke-width="26" d="M340 130v410M600 130v260M340 150h260M340 240h260"/>
     <path fill="#b4483f" d="M320 330h310l30 56H300z"/><path stroke="#3c2a20" stroke-width="26" d="M640 390l-20 70M310 390l-14 170"/><path stroke="#3c2a20" stroke-width="26" d="M690 560l130 30"/>
     <path fill="none" stroke="#e7cf9d" stroke-width="9" d="M602 466l12 8 10-12 12 10"/>`,
  ),
  'stain below the window.jpg': scene(
    '#ece4d4',
    `<path fill="#fbfaf6" d="M220 0h520v300H220z"/><path fill="url(#sky)" d="M246 0h220v274H246zM494 0h220v274H494z"/><path fill="#f7f4ec" stroke="#d8d0c0" stroke-width="5" d="M190 296h580v34H190z"/>
     <path fill="#b99c6c" opacity=".55" d="M360 332q130-14 250 0 40 90-10 150-40 70-90 40-60 40-100-30-90-60-50-160z"/><path fill="#a3834f" opacity=".45" d="M410 334h150q20 70-20 110-60 40-100 0-40-50-30-110z"/>
     <path fill="#d9cdb7" d="M0 590h960v50H0z"/>`,
  ),
  'Heizkörper 203.jpg': scene(
    '#e9dfcf',
    `<path fill="#fff" d="M150 0h660v170H150z"/><path fill="url(#sky)" d="M180 0h600v140H180z"/><path fill="#b99a74" d="M0 560h960v80H0z"/>
     ${range(9, at => `<rect x="${200 + at * 62}" y="230" width="48" height="270" rx="20" fill="#fbfbf8" stroke="#cfc9bb" stroke-width="5"/>`)}
     <path stroke="#d9d4c6" stroke-width="15" d="M170 470h30M170 470v90"/><rect x="120" y="440" width="66" height="52" rx="14" fill="#f4f4f1" stroke="#b9b3a5" stroke-width="5"/>
     <path fill="none" stroke="#5b93bd" stroke-width="10" d="M480 300v120M428 330l104 60M532 330l-104 60"/>`,
  ),
  'Vorhangschiene 311.jpg': scene(
    '#e6dccb',
    `<path fill="#fff" d="M200 130h560v430H200z"/><path fill="url(#sky)" d="M230 160h235v370H230zM495 160h235v370H495z"/><path stroke="#8b6a45" stroke-width="18" d="M110 80l740 88"/>
     <path fill="#8d3f4d" d="M110 88l150 18q-20 260-30 480H120q20-240-10-498z"/><path fill="#a35260" d="M150 92l36 4-10 490h-34z"/><path fill="#8d3f4d" d="M690 152l160 20q16 230 30 440H720q-4-230-30-460z"/>
     <circle cx="850" cy="96" r="10" fill="#5b5148"/><path stroke="#5b5148" stroke-width="8" d="M846 120l8 34"/>`,
  ),
  'Garten am Abend.jpg': scene(
    'url(#dusk)',
    `<path fill="#24382f" d="M0 330q120-90 240-20t240-10 240 10 240-30v360H0z"/><path fill="#2f4a3a" d="M0 420h960v220H0z"/><path fill="none" stroke="#1e2a26" stroke-width="5" d="M0 90q240 150 480 40t480-10"/>
     ${[
       [90, 140, '#f6c04f'],
       [220, 178, '#ef7f5b'],
       [350, 172, '#fbe38a'],
       [480, 132, '#f6c04f'],
       [610, 92, '#ef7f5b'],
       [740, 90, '#fbe38a'],
       [870, 104, '#f6c04f'],
     ]
       .map(
         ([x, y, color]) =>
           `<circle cx="${x}" cy="${Number(y) + 24}" r="70" fill="url(#glow)" opacity=".7"/><circle cx="${x}" cy="${Number(y) + 24}" r="24" fill="${color}"/>`,
       )
       .join('')}
     <path fill="#e9dcc3" d="M150 460h660l50 44H100z"/><path stroke="#7b5f46" stroke-width="16" d="M170 504v110M790 504v110"/><path fill="#d95b4a" d="M300 426h60l-10 46h-40z"/>
     <path fill="#7fae5a" d="M430 452q60-52 120 0l-14 24h-92z"/><path fill="#f4efe2" d="M640 420h44v52h-44z"/><path fill="#e7a93f" d="M706 414h36v58h-36z"/>`,
  ),
  'seaview from the pier.jpg': scene(
    'url(#sky)',
    `<circle cx="780" cy="110" r="52" fill="#fbe9b0"/><path fill="#5d9cb8" d="M0 440h960v200H0z"/><path fill="#d9c9a3" d="M0 420h960v40H0z"/><path fill="#fdf9ef" d="M170 130h560v300H170z"/>
     <path fill="#0b6b62" d="M150 130l60-64h480l60 64z"/>${range(24, at => `<rect x="${200 + (at % 8) * 64}" y="${156 + Math.floor(at / 8) * 72}" width="36" height="46" rx="4" fill="${at % 5 === 1 ? '#ffd980' : '#8fb9c9'}"/>`)}
     <path fill="#0b6b62" d="M400 372h100v58H400z"/><path fill="none" stroke="#fff" stroke-opacity=".7" stroke-width="7" d="M80 510q40-18 80 0t80 0M500 560q40-18 80 0t80 0M700 500q40-18 80 0t80 0"/>
     <path fill="#f7f7f3" d="M300 470l60-90v90zM370 470v-70l44 70z"/><path fill="#a8443b" d="M280 478h160l-30 34H310z"/>${plant(120, 420, 0.9)}${plant(800, 420, 0.9)}`,
  ),
  'cake.jpg': scene(
    '#f3dccb',
    `<path fill="#a97a54" d="M0 470h960v170H0z"/><ellipse cx="480" cy="520" rx="300" ry="42" fill="#f4f1ea"/><path fill="#fdf6ec" d="M260 340h440v160q-220 50-440 0z"/><ellipse cx="480" cy="340" rx="220" ry="36" fill="#fffaf3"/>
     <path fill="#e58a9b" d="M260 340q220 70 440 0v40q-30 40-55 0-30 46-55 0-30 50-55 4-28 46-55 0-30 46-55-4-28 44-55 0-28 40-55 0-28 36-55 0z"/>
     ${range(5, at => `<path stroke="${at % 2 ? '#5aa7a0' : '#f0b64a'}" stroke-width="14" d="M${370 + at * 55} 330v-80"/><circle cx="${370 + at * 55}" cy="222" r="44" fill="url(#glow)"/><ellipse cx="${370 + at * 55}" cy="224" rx="8" ry="15" fill="#f59b2d"/>`)}`,
  ),
  'umbrellas.jpg': scene(
    '#aebfcb',
    `<path stroke="#d8e6ee" stroke-width="5" d="${range(26, at => `M${(at * 151) % 960} ${(at * 97) % 420}l-14 52`)}"/><path fill="#8996a0" d="M0 500h960v140H0z"/>
     ${[
       [250, 250, '#0b6b62'],
       [500, 210, '#d8a23c'],
       [740, 270, '#0b6b62'],
     ]
       .map(
         ([x, y, color]) =>
           `<g transform="translate(${x} ${y})"><path fill="none" stroke="#5a4030" stroke-width="11" d="M0 0v250q0 34 30 34t30-30"/><path fill="${color}" d="M-150 30Q-120-110 0-110T150 30q-38-30-75 0-37-30-75 0-38-30-75 0-38-30-75 0z"/><path fill="#fff" opacity=".18" d="M-75 30Q-60-90 0-110 60-90 75 30q-37-30-75 0-38-30-75 0z"/></g>`,
       )
       .join('')}`,
  ),
  'grey scarf.jpg': scene(
    '#b58b63',
    `<path stroke="#a37a54" stroke-width="6" d="M0 130h960M0 300h960M0 470h960"/><path fill="#8e959e" d="M220 210q260-120 520 0 70 70 0 140-260 90-520 0-70-70 0-140z"/><path fill="#a9b0b8" d="M260 240q220-80 440 0 30 30 0 60-220 70-440 0-30-30 0-60z"/>
     <path fill="#8e959e" d="M560 330l150 40-50 190-130-30z"/><path stroke="#6d747d" stroke-width="9" d="M536 536l-10 46M566 544l-10 46M596 552l-10 46M626 558l-10 46"/><path stroke="#cfd4d9" stroke-width="7" d="M600 380l76 20M590 420l76 20M580 460l76 20"/>`,
  ),
  'old photo of the hotel.jpg': scene(
    '#cdb78e',
    `<path fill="#efe0bd" d="M60 50h840v540H60z"/><path fill="#b79c6d" d="M90 80h780v480H90z"/><path fill="#d8c294" d="M90 80h780v250H90z"/><path fill="#efe3c6" d="M300 190h360v230H300z"/><path fill="#7b6238" d="M280 190l50-50h300l50 50z"/>
     ${range(10, at => `<rect x="${330 + (at % 5) * 64}" y="${214 + Math.floor(at / 5) * 80}" width="34" height="48" fill="#8f7446"/>`)}<path fill="#6e5630" d="M455 366h50v54h-50z"/>
     <path fill="#5f4a29" d="M150 420h90l20 30v30H130v-30z"/><circle cx="160" cy="484" r="18" fill="#3f3019"/><circle cx="232" cy="484" r="18" fill="#3f3019"/>`,
  ),
}
