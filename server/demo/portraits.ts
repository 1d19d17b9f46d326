import type { DepartmentKey } from '../core/org/departmentRights.ts'

const skins = { pale: '#f8dcc6', fair: '#f0c6a2', olive: '#dca67a', tan: '#c48a5e', dark: '#96603f', deep: '#6e442c' }
const hairs = {
  black: '#27211f',
  brown: '#573a28',
  chestnut: '#80492a',
  blond: '#dcb269',
  red: '#b8562c',
  grey: '#a3a4a8',
  white: '#e6e3dd',
}
const scarves = { blue: '#41719c', green: '#4b8471', rose: '#b9697c' }

/** SVG shapes behind the head and over the forehead. */
interface HairStyle {
  back?: string
  front?: string
}

const swept = '<path d="M65 88C61 56 80 43 100 43s39 13 35 45c-5-18-17-29-35-29S70 70 65 88z"/>'
const parted = '<path d="M64 95C60 58 80 42 100 44c20-2 40 14 36 51-4-20-18-33-36-41-18 8-32 21-36 41z"/>'
const long = '<path d="M56 92c-3-42 18-57 44-57s47 15 44 57c1 28 7 52 1 72-9 9-81 9-90 0-6-20 0-44 1-72z"/>'
/** Returns dots at these positions. */
const dotsAt = (places: string, size: number) =>
  places.replace(/(\d+),(\d+) ?/g, `<circle cx="$1" cy="$2" r="${size}"/>`)

const hairStyles = {
  short: {
    front: '<path d="M64 89c-4-35 14-50 39-49 26 1 37 18 33 49-3-13-6-19-12-24-16 6-38 4-49 0-6 5-9 12-11 24z"/>',
  },
  side: {
    front: '<path d="M64 88c-6-36 15-52 41-49 26 2 36 20 31 49-3-12-5-17-9-22-15 1-33-3-42-12-5 11-16 17-21 34z"/>',
  },
  cropped: {
    front: '<path opacity=".85" d="M65 84c-1-28 16-39 35-39s36 11 35 39c-4-14-12-23-35-23s-31 9-35 23z"/>',
  },
  curls: {
    front: dotsAt('67,76 70,61 80,50 93,44 107,44 120,50 130,61 133,76 86,59 100,56 114,59', 11),
  },
  afro: { back: '<circle cx="100" cy="74" r="52"/>', front: swept },
  bob: {
    back: '<path d="M57 90c-2-40 17-54 43-54s45 14 43 54v34c0 9-11 11-18 8H75c-7 3-18 1-18-8z"/>',
    front: '<path d="M64 92c-3-34 16-48 36-48s39 14 36 48c-5-9-10-17-16-26-16 11-38 15-56 26z"/>',
  },
  fringe: {
    back: '<path d="M57 90c-2-40 17-54 43-54s45 14 43 54v34c0 9-11 11-18 8H75c-7 3-18 1-18-8z"/>',
    front: '<path d="M63 94c-4-36 15-51 37-51s41 15 37 51c-3-5-4-11-5-17-20-6-44-6-64 0-1 6-2 12-5 17z"/>',
  },
  long: { back: long, front: parted },
  waves: {
    back: long + dotsAt('56,104 53,124 54,145 60,162 144,104 147,124 146,145 140,162', 10),
    front: '<path d="M64 95c-5-38 15-54 39-51 24 1 37 17 33 51-5-20-23-29-44-39-9 12-23 21-28 39z"/>',
  },
  bun: { back: '<circle cx="100" cy="33" r="17"/>', front: swept },
  tail: { back: '<path d="M124 46c38 2 40 50 24 96-5-18-9-34-24-52z"/>', front: swept },
  plaits: {
    back: dotsAt('62,104 59,118 58,132 59,146 61,159 138,104 141,118 142,132 141,146 139,159', 9),
    front: parted,
  },
  bald: {
    front: '<path d="M64 96c-4-12-3-24 3-32 3 8 2 20 1 30zM136 96c4-12 3-24-3-32-3 8-2 20-1 30z"/>',
  },
} satisfies Record<string, HairStyle>

const extras = {
  glasses:
    '<g fill="#fff" fill-opacity=".2" stroke="#2d3440" stroke-width="2.6"><circle cx="85" cy="91" r="11"/><circle cx="115" cy="91" r="11"/><path fill="none" d="M96 90q4-3 8 0M74 89l-8-3M126 89l8-3"/></g>',
  spectacles:
    '<g fill="#fff" fill-opacity=".2" stroke="#7b3f2c" stroke-width="2.6"><rect x="73" y="83" width="23" height="16" rx="5"/><rect x="104" y="83" width="23" height="16" rx="5"/><path fill="none" d="M96 89q4-3 8 0"/></g>',
  freckles: `<g fill="#a65a34" opacity=".5">${dotsAt('80,102 85,105 90,102 110,102 115,105 120,102', 1.2)}</g>`,
  earrings: `<g fill="#e8b93c">${dotsAt('65,106 135,106', 3.2)}</g>`,
}

const beards = {
  beard: '<path d="M66 94c1 32 14 44 34 44s33-12 34-44c-4 10-10 13-16 12-10-4-26-4-36 0-6 1-12-2-16-12z"/>',
  moustache: '<path d="M84 110c4-7 12-8 16-5 4-3 12-2 16 5-6 2-12 1-16-1-4 2-10 3-16 1z"/>',
  stubble:
    '<path opacity=".28" d="M66 94c1 30 14 41 34 41s33-11 34-41c-4 10-10 13-16 12-10-4-26-4-36 0-6 1-12-2-16-12z"/>',
}

const collar = '<path fill="#fff" d="M81 146l19 22 19-22 8 4-17 33H90l-17-33z"/>'
const body = (color: string) => `<path fill="${color}" d="M18 200c1-32 24-45 63-54h38c39 9 62 22 63 54z"/>`
const lapels = '<path d="M73 149l27 45 27-45 12 4-25 47H86l-25-47z" fill="#000" fill-opacity=".2"/>'

/** Clothes in the portraits, by department. */
const clothes: Record<DepartmentKey, string> = {
  management: `${body('#39435c')}${collar}${lapels}`,
  frontOffice: `${body('#22635c')}${collar}<path fill="#e6b450" d="M94 164h12l4 36H90z"/>${lapels}`,
  rooms: `${body('#8fb6c4')}<path fill="#fff" d="M79 146l21 16 21-16 9 5-30 25-30-25z"/><path stroke="#fff" stroke-width="3" d="M100 176v24"/>`,
  food: `${body('#f8f7f3')}<path fill="#b6433b" d="M78 145q22 17 44 0l5 9q-27 19-54 0z"/><g fill="#59606c">${dotsAt('90,178 110,178 90,193 110,193', 2.8)}</g>`,
  technics: `${body('#52739a')}<path fill="#3b597c" d="M80 146l20 18 20-18 10 5-26 28-4-6-4 6-26-28z"/><path fill="#e5a13a" d="M40 170l16-8 4 38H42zM160 170l-16-8-4 38h18z"/>`,
  outside: `${body('#7c8a55')}<path fill="#657244" d="M78 145q22 24 44 0l7 6q-29 32-58 0z"/>`,
  office: `${body('#8d5a78')}<path fill="#fff" d="M80 146q20 22 40 0l6 4q-26 30-52 0z"/>`,
}

/** Waiters have the same duty as cooks, but other clothes. */
const otherClothes = {
  waistcoat: `${body('#f8f7f3')}<path fill="#3a3036" d="M46 158l27-9 27 40 27-40 27 9 6 42H40z"/><path fill="#8f2d56" d="M100 160l-17-9v18zM100 160l17-9v18z"/>`,
}

const backgrounds = ['#cfe5e2', '#f6dfc4', '#d9dff2', '#f3d6d8', '#dfe8c9', '#e6dbef', '#cfe3f1', '#f5e7b8']

const smiles = [
  '<path d="M86 110q14 15 28 0" fill="none" stroke="#7d3229" stroke-width="3"/>',
  '<path d="M85 109q15 4 30 0-4 15-15 15t-15-15z" fill="#fff" stroke="#7d3229" stroke-width="2"/>',
  '<path d="M88 111q14 11 25-2" fill="none" stroke="#7d3229" stroke-width="3"/>',
]

const eyes = [
  `<g fill="#fff" opacity=".35"><ellipse cx="85" cy="91" rx="6" ry="6.4"/><ellipse cx="115" cy="91" rx="6" ry="6.4"/></g>
   <g fill="#2a2523"><ellipse cx="85" cy="91" rx="3.6" ry="4.4"/><ellipse cx="115" cy="91" rx="3.6" ry="4.4"/></g>
   <g fill="#fff"><circle cx="86.4" cy="89.4" r="1.3"/><circle cx="116.4" cy="89.4" r="1.3"/></g>`,
  '<path d="M79 92q6-7 12 0M109 92q6-7 12 0" fill="none" stroke="#2a2523" stroke-width="3"/>',
]

/** Returns the parts whose names occur in `look`. */
const selectParts = <Part>(look: string, parts: Record<string, Part>): Part[] =>
  look.split(' ').flatMap(word => parts[word] ?? [])

/**
 * Returns a portrait as SVG. `look` names its parts, such as "olive black curls glasses"; the duty determines the
 * clothes.
 */
export function portrait(look: string, duty: DepartmentKey, index: number): string {
  const [skin] = selectParts(look, skins)
  const [hair = hairs.brown] = selectParts(look, hairs)
  const [style = {}] = selectParts<HairStyle>(look, hairStyles)
  const [scarf] = selectParts(look, scarves)
  const beard = selectParts(look, beards).join('')
  const [outfit = clothes[duty]] = selectParts(look, otherClothes)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 200" width="240" height="240" stroke-linecap="round">
    <rect width="200" height="200" fill="${backgrounds[index % backgrounds.length]}"/>
    <circle cx="150" cy="44" r="70" fill="#fff" opacity=".25"/>
    <g fill="${hair}">${style.back ?? ''}</g>
    ${scarf ? `<path fill="${scarf}" d="M100 33c-38 0-48 30-46 66 1 24 4 48-4 70h100c-8-22-5-46-4-70 2-36-8-66-46-66z"/>` : ''}
    <path fill="${skin}" d="M85 112h30v32q-4 20-15 20t-15-20z"/>
    <path d="M85 128q15 14 30 0v10q-15 14-30 0z" opacity=".14"/>
    ${outfit}
    <g fill="${skin}"><circle cx="65" cy="94" r="8"/><circle cx="135" cy="94" r="8"/>
      <path d="M66 84c0-28 14-39 34-39s34 11 34 39c0 30-14 49-34 49S66 114 66 84z"/></g>
    <g fill="#e0604f" opacity=".2"><circle cx="77" cy="105" r="7"/><circle cx="123" cy="105" r="7"/></g>
    <g fill="${hair}">${beard}</g>
    <path d="M101 93q5 9-2 11" fill="none" stroke="#000" stroke-opacity=".28" stroke-width="2.6"/>
    ${eyes[index % 5 === 3 ? 1 : 0]}
    <g fill="none" stroke="${hair}" stroke-width="3.2"><path d="M78 81q7-5 14-1M108 80q7-4 14 1"/></g>
    ${smiles[index % smiles.length]}
    <g fill="${hair}">${scarf ? '' : (style.front ?? '')}</g>
    ${scarf ? `<path fill="${scarf}" fill-rule="evenodd" d="M100 33c-38 0-47 30-45 64 2 33 18 53 45 53s43-20 45-53c2-34-7-64-45-64zm0 23c22 0 31 14 31 34 0 26-13 42-31 42S69 116 69 90c0-20 9-34 31-34z"/>` : ''}
    ${selectParts(look, extras).join('')}
  </svg>`
}
