import { readFileSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { randomHex } from '../core/accounts/secrets.ts'
import { processImage, pictureFolder } from '../core/pictures.ts'
import { storeFile, type StoredFile } from '../entries/files/storedFile.ts'
import { replacePreview } from '../entries/files/videoPreview.ts'
import { smallGroup } from './hotels.ts'
import { pictures } from './pictures.ts'
import { portrait } from './portraits.ts'
import { roles, type Role } from './roles.ts'

const fireDrill = [
  'The bell rings three times, for a minute each.',
  'Leave by the nearest stairs. The lifts stay where they are.',
  'Floors 1 to 4: north stairs. Floors 5 and 6: south stairs.',
  'Knock on every door as you go, and close it behind you.',
  'We meet at the car park, below the big lamp. Tell Karim that you are there.',
  'Nobody goes back in before the fire brigade says so.',
]

const breakfast = [
  'Left of the door: plates, bread, the toaster.',
  'Below the windows: fruit, porridge, yoghurt, what is free of gluten.',
  'In the middle: cheese, cold meat, smoked fish.',
  'At the back: coffee, tea, juice. One of us is always there.',
  'Eggs come from the kitchen, by the waiters.',
]

/** Returns a PDF with a single page: a title, and lines below it. */
function pdf(title: string, lines: string[]): string {
  const escapePdf = (text: string) => text.replace(/[()\\]/g, '\\$&')
  const textLines = lines.map(line => `0 -24 Td (${escapePdf(line)}) Tj`).join(' ')
  const content = `BT /F1 24 Tf 72 740 Td (${escapePdf(title)}) Tj /F1 13 Tf 0 -16 Td ${textLines} ET`
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ]
  let text = '%PDF-1.4\n'
  // The table at the end of the file lists where each object begins.
  const positions = objects.map((object, index) => {
    const start = text.length
    text += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(start).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${positions.join('')}`
  return `${text}${table}trailer<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF`
}

const read = (name: string) => readFileSync(new URL(`files/${name}`, import.meta.url))

export type DemoFiles = Record<string, StoredFile>

/** Generates and stores the files that are attached to the demo entries. */
export async function createFiles(dataDir: string): Promise<DemoFiles> {
  const jpegs = Object.entries(pictures).map(async ([title, svg]) => {
    const jpeg = await processImage(Buffer.from(svg), picture => picture.jpeg({ quality: 75 }).toBuffer())
    return [title, jpeg] as const
  })
  const contents = [
    ...(await Promise.all(jpegs)),
    ['Fire drill.pdf', pdf('Fire drill', fireDrill)],
    ['Breakfast, where things stand.pdf', pdf('Breakfast in the winter garden', breakfast)],
    ['lift noise.mp4', read('lift.mp4')],
  ] as const
  // Browsers upload a frame of each video as its preview.
  const videoFrame = `data:image/jpeg;base64,${read('lift.jpg').toString('base64')}`
  const files = contents.map(async ([title, content]) => {
    const file = await storeFile(dataDir, Readable.from([Buffer.from(content)]), { title, mimeType: '' })
    return [title, await replacePreview(dataDir, file, videoFrame)] as const
  })
  return Object.fromEntries(await Promise.all(files))
}

/** The profile picture of each demo user, and its original file, by the user's full name. */
export type Portraits = Record<string, { image: string; file: StoredFile }>

export async function createPortraits(dataDir: string): Promise<Portraits> {
  await mkdir(join(dataDir, pictureFolder, 'users'), { recursive: true })
  const people: Pick<Role, 'name' | 'look' | 'duty'>[] = [...roles]
  for (const { departments, colleagues } of smallGroup) {
    for (const { name, look, department } of colleagues) {
      const { duty } = departments.find(({ name }) => name === department)!
      people.push({ name, look, duty })
    }
  }
  const peopleWithPortrait = people.filter(({ look }) => look)
  const portraits = peopleWithPortrait.map(async ({ name, look, duty }, index) => {
    const image = `${pictureFolder}/users/${randomHex()}.jpg`
    const svg = Buffer.from(portrait(look, duty, index))
    const jpeg = await processImage(svg, picture => picture.jpeg().toBuffer())
    await writeFile(join(dataDir, image), jpeg)
    const file = await storeFile(dataDir, Readable.from([jpeg]), { title: '', mimeType: '' })
    return [name, { image, file }] as const
  })
  return Object.fromEntries(await Promise.all(portraits))
}
