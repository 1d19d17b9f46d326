import { isStandardCatalog, languageTag } from '../../api/texts/catalogIDs.ts'
import { ucfirst } from '../../api/texts/words.ts'
import { mainLanguages, languageName, translatedLanguages } from '../core/languages.ts'
import { departmentRights, type DepartmentKey } from '../core/org/departmentRights.ts'
import type { ReadTable } from '../core/documents/readSheet.ts'
import { parseTimezone } from '../core/time/timezones.ts'
import { type OptionalSettings, optionalRows } from './optionalRows.ts'

export interface FileGroup {
  name: string
  /** The previous name, if the group was renamed. */
  formerly: string
  duty: DepartmentKey
  /** The work that members of the group do in rooms, and how many credits a day each of them can do. */
  work?: 'clean' | 'inspect'
  credits: number
}

export interface FilePlace {
  floor: string
  name: string
  formerly: string
  /** Kind of room. Empty if the place isn't cleaned. */
  kind: string
  /** Common areas aren't guest rooms, and are cleaned every day. */
  isCommon: boolean
}

/** The settings in the rows above the tables. If they are missing, name, time zone and language stay as they are. */
export interface FileSettings extends OptionalSettings {
  name?: string
  /** The previous name, if the hotel was renamed. */
  formerly?: string
  /** Hotel or head office, which has no rooms. */
  kind?: string
  timezone?: string
  language?: string
  /** Path of the file that lists the stays of guests, relative to this file. */
  stays?: string
}

export interface HotelFile {
  settings: FileSettings
  groups: FileGroup[]
  places: FilePlace[]
}

/** The required columns of both tables, in any order. All other columns can contain notes. */
const columns = {
  groups: ['group', 'may do', 'rooms', 'credits a day'],
  places: ['floor', 'number', 'kind'],
} as const

type Table = keyof typeof columns

const columnTitles = (table: Table) => columns[table].map(name => ucfirst(name)).join(', ')

/** Normalizes a name for comparisons: "Front office" becomes "frontoffice". */
export const sameName = (text: string) => text.toLowerCase().replace(/\s+/g, '')

const parseDuty = (text: string) =>
  (Object.keys(departmentRights) as DepartmentKey[]).find(duty => sameName(duty) === sameName(text))

const parseWork = (text: string) => (['clean', 'inspect'] as const).find(work => work === text.toLowerCase())

/** The names of built-in groups, which are hidden. */
const reservedNames = ['admin', 'mainadmin']

/** Names of the supported languages, for error messages. They are in English, whose letters exist in every encoding. */
export const languageNames = mainLanguages
  .map(({ ID }) => languageName(ID, 'en'))
  .sort()
  .join(', ')

/** Finds a language by its own name, its English name or its code: "Deutsch", "German", "de". */
function parseLanguage(text: string): string | undefined {
  return translatedLanguages()
    .filter(isStandardCatalog)
    .find(ID => {
      const names = [languageName(ID), languageName(ID, 'en'), languageTag(ID).slice(0, 2)]
      return names.map(sameName).includes(sameName(text))
    })
}

const kinds = new Map([
  ['hotel', 'hotel'],
  ['headoffice', 'office'],
])

/**
 * Returns the language in the row "Language". While the encoding of the file is unknown, this only finds names with
 * plain letters.
 */
export function findLanguage(sheets: ReadTable[]): string | undefined {
  for (const { cells } of sheets.flatMap(({ rows }) => rows)) {
    const [setting = '', value = ''] = cells
    if (sameName(String(setting)) !== 'language') continue
    const language = parseLanguage(String(value).trim())
    if (language) return language
  }
  return undefined
}

/**
 * The rows above the tables, by their first cell: the setting, how the second cell is parsed, and the error if it is
 * invalid.
 */
const settingRows = new Map<string, [keyof FileSettings, (text: string) => string | undefined, string]>([
  ['hotel', ['name', text => text, '']],
  ['formerly', ['formerly', text => text, '']],
  ['kind', ['kind', text => kinds.get(sameName(text)), 'is neither Hotel nor Head office']],
  ['timezone', ['timezone', parseTimezone, 'is no time zone such as Europe/Berlin']],
  ['stays', ['stays', text => text, '']],
  ['language', ['language', parseLanguage, `is none of ${languageNames}`]],
  ...optionalRows,
])

interface Row {
  name: string
  cell: (column: string) => string
  addMistake: (text: string) => void
}

function parseGroup({ name, cell, addMistake }: Row): FileGroup {
  const duty = parseDuty(cell('may do'))
  const work = parseWork(cell('rooms'))
  const credits = Number(cell('credits a day'))
  if (reservedNames.includes(sameName(name))) addMistake(`a group can’t be called ${name}`)
  if (!duty) addMistake(`"${cell('may do')}" is none of ${Object.keys(departmentRights).join(', ')}`)
  if (!work && cell('rooms')) addMistake(`"${cell('rooms')}" is neither clean nor inspect`)
  if (work && !(credits > 0)) addMistake(`how many credits a day does one of ${name} ${work}? A departure counts 10`)
  return { name, formerly: cell('formerly'), duty: duty ?? 'outside', work, credits }
}

function parsePlace({ name, cell, addMistake }: Row): FilePlace {
  const [floor, kind] = [cell('floor'), cell('kind')]
  if (!floor) addMistake(`on which floor is ${name}?`)
  return { floor, name, formerly: cell('formerly'), kind, isCommon: sameName(kind) === 'commonarea' }
}

/** A table begins with a row that names its first column, or at least two of its columns. */
const findTable = (words: string[]) =>
  (['groups', 'places'] as const).find(table => {
    const namedColumns = columns[table].filter(column => words.includes(column))
    return columns[table][0] === words[0] || namedColumns.length > 1
  })

/** Reads a row above the tables if it contains a setting. All others are notes. */
function parseSetting(settings: FileSettings, texts: string[], addMistake: Row['addMistake']) {
  const [title = '', value = ''] = texts
  const settingRow = settingRows.get(sameName(title))
  if (!settingRow || !value) return
  const [setting, parse, errorText] = settingRow
  settings[setting] = parse(value)
  if (!settings[setting]) addMistake(`"${value}" ${errorText}`)
}

/** Returns why a row of a table can't be used, or undefined. */
function findRowMistake(table: Table, name: string, hasDate: boolean): string | undefined {
  if (!name) return table === 'groups' ? 'the group has no name' : 'the room or place has neither number nor name'
  if (hasDate) return 'the spreadsheet has made a date of what was typed. Format the column as text, and type it again'
  return undefined
}

/** Returns the mistakes that concern whole tables. `isTableWrong`: whether a table has a row with a mistake. */
function findTableMistakes({ settings, places }: HotelFile, foundTables: Set<Table>, isTableWrong: boolean): string[] {
  const mistakes: string[] = []
  const isOffice = settings.kind === 'office'
  if (!foundTables.size) {
    mistakes.push(
      `No row names the columns of a table, in English: ${columnTitles('groups')}, or ${columnTitles('places')}`,
    )
  } else if (isTableWrong && foundTables.size === 1 && !isOffice) {
    // The header of the second table was not recognized, so its rows were read as part of the first one.
    const missingTable = foundTables.has('groups') ? 'places' : 'groups'
    mistakes.push(`Is there another table? Its columns are named in English: ${columnTitles(missingTable)}`)
  }
  if (isOffice && places.length) mistakes.push('A head office has no rooms and places')
  return mistakes
}

/** Parses the sheets. Returns what could be read, and the mistakes with their rows. */
export function parseHotel(sheets: ReadTable[]): { hotel: HotelFile; mistakes: string[] } {
  const hotel: HotelFile = { settings: {}, groups: [], places: [] }
  const mistakes: string[] = []
  /** Where each name stands in the file, such as "row 12", to find duplicates. */
  const positions = { groups: new Map<string, string>(), places: new Map<string, string>() }
  const foundTables = new Set<Table>()
  let isTableWrong = false
  // The table to which the current row belongs, and its header.
  let table: Table | undefined
  let header: string[] = []

  const rows = sheets.flatMap(sheet =>
    sheet.rows.map((row, index) => ({ ...row, sheet: sheet.name, isFirst: index === 0 })),
  )
  for (const { line, cells, dates = [], sheet, isFirst } of rows) {
    // A table ends with its sheet, because the next sheet may contain only notes.
    if (isFirst) table = undefined
    const position = sheets.length > 1 ? `row ${line} of "${sheet}"` : `row ${line}`
    const addMistake = (text: string) => {
      mistakes.push(`${ucfirst(position)}: ${text}`)
      if (table) isTableWrong = true
    }
    const texts = cells.map(cell => String(cell).replace(/\s+/g, ' ').trim())
    const words = texts.map(text => text.toLowerCase())
    const newTable = findTable(words)
    if (newTable) {
      table = newTable
      foundTables.add(newTable)
      header = words
      const missing = columns[newTable].filter(column => !header.includes(column)).join(', ')
      if (missing) addMistake(`here the columns ${columns[newTable].join(', ')} are needed; ${missing} is missing`)
      continue
    }
    if (!table) {
      parseSetting(hotel.settings, texts, addMistake)
      continue
    }

    const cell = (column: string) => texts[header.indexOf(column)] ?? ''
    const isNote = !columns[table].some(cell)
    if (isNote) continue
    const name = cell(table === 'groups' ? 'group' : 'number')
    const hasDate = columns[table].some(column => dates.includes(header.indexOf(column)))
    const rowMistake = findRowMistake(table, name, hasDate)
    if (rowMistake) {
      addMistake(rowMistake)
      continue
    }
    const firstPosition = positions[table].get(sameName(name))
    if (firstPosition) addMistake(`${name} stands in ${firstPosition} already`)
    positions[table].set(sameName(name), position)
    if (table === 'groups') hotel.groups.push(parseGroup({ name, cell, addMistake }))
    else hotel.places.push(parsePlace({ name, cell, addMistake }))
  }

  mistakes.push(...findTableMistakes(hotel, foundTables, isTableWrong))
  return { hotel, mistakes }
}
