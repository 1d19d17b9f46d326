import { isMain, tagOf } from '../../api/texts/catalogIDs.ts'
import { ucfirst } from '../../api/texts/words.ts'
import { mainLanguages, nameOf, spokenLanguages } from '../core/languages.ts'
import { duties, type Duty } from '../core/house/duties.ts'
import type { ReadTable } from '../core/paper/readSheet.ts'
import { readTimezone } from '../core/time/timezones.ts'
import { type Look, lookRows } from './lookRows.ts'

export interface FileGroup {
  name: string
  /** Under which it is known, until it has the new name. */
  formerly: string
  duty: Duty
  /** Whoever is in the group does this with rooms, and so much of it a day. */
  work?: 'clean' | 'inspect'
  credits: number
}

export interface FilePlace {
  floor: string
  name: string
  formerly: string
  /** Nobody cleans a place without one. */
  kind: string
  /** It is no guest room: somebody cleans it every day. */
  isCommon: boolean
}

/** What the hotel is called, and the time and the language in which it works. What is missing stays as it is. */
export interface FileSettings extends Look {
  name?: string
  /** Under which it is known, until it has the new name. */
  formerly?: string
  /** A head office has no rooms. */
  kind?: string
  timezone?: string
  language?: string
  /** Where the list of stays lies, as seen from this file. */
  stays?: string
}

export interface HotelFile {
  settings: FileSettings
  groups: FileGroup[]
  places: FilePlace[]
}

/** The columns of both tables, in any order. Others than these are for notes. */
const columns = {
  groups: ['group', 'may do', 'rooms', 'credits a day'],
  places: ['floor', 'number', 'kind'],
} as const

type Table = keyof typeof columns

const headsOf = (table: Table) => columns[table].map(name => ucfirst(name)).join(', ')

/** How people write the same thing: "Front office" is "frontOffice". */
export const sameName = (text: string) => text.toLowerCase().replace(/\s+/g, '')

const dutyOf = (text: string) => (Object.keys(duties) as Duty[]).find(duty => sameName(duty) === sameName(text))

const workOf = (text: string) => (['clean', 'inspect'] as const).find(work => work === text.toLowerCase())

/** These are the hotel's own, and show themselves nowhere. */
const takenNames = ['admin', 'mainadmin']

/** In English, which any alphabet can write. */
export const languageNames = mainLanguages
  .map(({ ID }) => nameOf(ID, 'en'))
  .sort()
  .join(', ')

/** In its own words or in English: "Deutsch", "German", "de". */
const readLanguage = (text: string) =>
  spokenLanguages().find(
    ID =>
      isMain(ID) && [nameOf(ID), nameOf(ID, 'en'), tagOf(ID).slice(0, 2)].some(one => sameName(one) === sameName(text)),
  )

const kinds = new Map([
  ['hotel', 'hotel'],
  ['headoffice', 'office'],
])

/** What the row "Language" says, as far as plain letters tell it. */
export const languageIn = (sheets: ReadTable[]) =>
  sheets
    .flatMap(({ rows }) => rows)
    .map(({ cells: [about = '', value = ''] }) =>
      sameName(String(about)) === 'language' ? readLanguage(String(value).trim()) : undefined,
    )
    .find(Boolean)

/** The rows above the tables, by their first cell: how the second one is read, and what is wrong with it otherwise. */
const settingRows = new Map<string, [keyof FileSettings, (text: string) => string | undefined, string]>([
  ['hotel', ['name', text => text, '']],
  ['formerly', ['formerly', text => text, '']],
  ['kind', ['kind', text => kinds.get(sameName(text)), 'is neither Hotel nor Head office']],
  ['timezone', ['timezone', readTimezone, 'is no time zone such as Europe/Berlin']],
  ['stays', ['stays', text => text, '']],
  ['language', ['language', readLanguage, `is none of ${languageNames}`]],
  ...lookRows,
])

interface Row {
  name: string
  cell: (column: string) => string
  wrong: (text: string) => void
}

function readGroup({ name, cell, wrong }: Row): FileGroup {
  const duty = dutyOf(cell('may do'))
  const work = workOf(cell('rooms'))
  const credits = Number(cell('credits a day'))
  if (takenNames.includes(sameName(name))) wrong(`a group can’t be called ${name}`)
  if (!duty) wrong(`"${cell('may do')}" is none of ${Object.keys(duties).join(', ')}`)
  if (!work && cell('rooms')) wrong(`"${cell('rooms')}" is neither clean nor inspect`)
  if (work && !(credits > 0)) wrong(`how many credits a day does one of ${name} ${work}? A departure counts 10`)
  return { name, formerly: cell('formerly'), duty: duty ?? 'outside', work, credits }
}

function readPlace({ name, cell, wrong }: Row): FilePlace {
  const [floor, kind] = [cell('floor'), cell('kind')]
  if (!floor) wrong(`on which floor is ${name}?`)
  return { floor, name, formerly: cell('formerly'), kind, isCommon: sameName(kind) === 'commonarea' }
}

/** A row that names the first column of a table, or two of them, begins it. */
const tableOf = (heads: string[]) =>
  (['groups', 'places'] as const).find(
    one => columns[one][0] === heads[0] || columns[one].filter(column => heads.includes(column)).length > 1,
  )

/** What stands in the sheets, as far as it can be read, and what is wrong with them, each with its row. */
export function readHotel(sheets: ReadTable[]): { hotel: HotelFile; mistakes: string[] } {
  const hotel: HotelFile = { settings: {}, groups: [], places: [] }
  const mistakes: string[] = []
  const lines = { groups: new Map<string, string>(), places: new Map<string, string>() }
  let table: Table | undefined
  let heads: string[] = []
  const found = new Set<Table>()
  let isTableWrong = false

  const rows = sheets.flatMap(sheet => sheet.rows.map((row, at) => ({ ...row, sheet: sheet.name, isFirst: !at })))
  for (const { line, cells, dates = [], sheet, isFirst } of rows) {
    // Notes may fill a sheet of their own.
    if (isFirst) table = undefined
    const place = sheets.length > 1 ? `row ${line} of "${sheet}"` : `row ${line}`
    const wrong = (text: string) => {
      mistakes.push(`R${place.slice(1)}: ${text}`)
      if (table) isTableWrong = true
    }
    const texts = cells.map(cell => String(cell).replace(/\s+/g, ' ').trim())
    const words = texts.map(text => text.toLowerCase())
    const begun = tableOf(words)
    if (begun) {
      table = begun
      found.add(begun)
      heads = words
      const missing = columns[begun].filter(column => !heads.includes(column)).join(', ')
      if (missing) wrong(`here the columns ${columns[begun].join(', ')} are needed; ${missing} is missing`)
      continue
    }
    const [about = '', value = ''] = texts
    const row = table || !value ? undefined : settingRows.get(sameName(about))
    if (row) {
      const [setting, read, fault] = row
      hotel.settings[setting] = read(value)
      if (!hotel.settings[setting]) wrong(`"${value}" ${fault}`)
    }
    const cell = (column: string) => texts[heads.indexOf(column)] ?? ''
    // What else stands above the tables or beside them is for people.
    if (!table || !columns[table].some(cell)) continue

    const name = cell(table === 'groups' ? 'group' : 'number')
    if (!name) {
      wrong(table === 'groups' ? 'the group has no name' : 'the room or place has neither number nor name')
      continue
    }
    const isDate = columns[table].some(column => dates.includes(heads.indexOf(column)))
    if (isDate) {
      wrong('the spreadsheet has made a date of what was typed. Format the column as text, and type it again')
      continue
    }
    const former = lines[table].get(sameName(name))
    if (former) wrong(`${name} stands in ${former} already`)
    lines[table].set(sameName(name), place)
    if (table === 'groups') hotel.groups.push(readGroup({ name, cell, wrong }))
    else hotel.places.push(readPlace({ name, cell, wrong }))
  }
  if (!found.size)
    mistakes.push(`No row names the columns of a table, in English: ${headsOf('groups')}, or ${headsOf('places')}`)
  else if (isTableWrong && found.size === 1 && hotel.settings.kind !== 'office')
    // Its rows were taken for those of the other one.
    mistakes.push(
      `Is there another table? Its columns are named in English: ${headsOf(found.has('groups') ? 'places' : 'groups')}`,
    )
  if (hotel.settings.kind === 'office' && hotel.places.length) mistakes.push('A head office has no rooms and places')
  return { hotel, mistakes }
}
