import { readFileSync } from 'node:fs'
import { Readable } from 'node:stream'
import { openPicture } from '../core/pictures.ts'
import { storeFile, type StoredFile } from '../entries/files/storedFile.ts'

const scene = (sky: string, shapes: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="800"><rect width="1200" height="800" fill="${sky}"/>${shapes}</svg>`

const pictures: Record<string, string> = {
  'tap in 214.jpg': scene(
    '#dfe8ea',
    '<path d="M250 330h420a90 90 0 0 1 90 90v60h-100v-50H250z" fill="#8d9aa3"/><circle cx="300" cy="300" r="60" fill="#5a6675"/><path d="M710 540c30 50 40 70 0 90-40-20-30-40 0-90z" fill="#1f5fa8"/><path d="M0 690h1200v110H0z" fill="#c5d2d6"/>',
  ),
  'pool.jpg': scene(
    '#bfe0ee',
    '<path d="M100 380h1000l100 420H0z" fill="#2a8fbd"/><path d="M100 380h1000v-30H100z" fill="#f6f1e4"/><circle cx="980" cy="140" r="70" fill="#f2b705"/><path d="M220 520q60-30 120 0t120 0 120 0 120 0" fill="none" stroke="#fff" stroke-width="10"/>',
  ),
  'breakfast.jpg': scene(
    '#f6efe2',
    '<ellipse cx="600" cy="440" rx="430" ry="270" fill="#fff" stroke="#d8cdb8" stroke-width="12"/><circle cx="500" cy="400" r="110" fill="#fdfdfd" stroke="#eee" stroke-width="6"/><circle cx="500" cy="400" r="50" fill="#f2b705"/><rect x="640" y="330" width="210" height="150" rx="30" fill="#c98a45"/>',
  ),
  'corridor, third floor.jpg': scene(
    '#efe9df',
    '<path d="M0 800L450 420h300l450 380z" fill="#7a2e3a"/><path d="M450 420V150h300v270z" fill="#fbf7ef"/><path d="M40 800V90l190 80v480z" fill="#8a6a4a"/><path d="M1160 800V90l-190 80v480z" fill="#8a6a4a"/>',
  ),
}

/** One page with one line. */
function pdf(line: string): string {
  const content = `BT /F1 24 Tf 72 720 Td (${line}) Tj ET`
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ]
  let text = '%PDF-1.4\n'
  const places = objects.map((object, at) => {
    const place = text.length
    text += `${at + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`
  return `${text}${table}trailer<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF`
}

export type DemoFiles = Record<string, StoredFile>

/** What people have added to their posts. */
export async function drawFiles(dataDir: string): Promise<DemoFiles> {
  const contents: Record<string, Buffer | string> = {
    'Fire drill.pdf': pdf('Fire drill: leave by the nearest stairs, meet at the car park.'),
    'Shuttle times.txt': 'Hotel  Station\n07:10  07:25\n09:10  09:25\n17:40  17:55\n',
    'lift noise.mp4': readFileSync(new URL('files/lift.mp4', import.meta.url)),
    '"><img src=x onerror=alert(1)>.svg':
      '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><script>alert(1)</script><circle r="40" cx="45" cy="45"/></svg>',
  }
  for (const [title, svg] of Object.entries(pictures)) {
    contents[title] = await openPicture(Buffer.from(svg)).jpeg({ quality: 70 }).toBuffer()
  }
  const files: DemoFiles = {}
  for (const [title, content] of Object.entries(contents)) {
    files[title] = await storeFile(dataDir, Readable.from([Buffer.from(content)]), { title, mimeType: '' })
  }
  return files
}
