import { readFileSync } from 'node:fs'
import { pluralFormCount } from '../api/texts/plural.ts'
import { catalogIDs, readCatalog } from '../app/i18n/catalogFiles.ts'
import { englishText, requiredEntries, developerLanguages } from '../app/i18n/requiredEntries.ts'
import { findCatalogErrors } from '../app/i18n/catalogErrors.ts'
import { linesForTranslator } from './texts/list.ts'
import { applyTranslations } from './texts/take.ts'
import { writeCatalog } from './texts/writeCatalog.ts'

const usage = `npm run texts                       adds new texts to the English and German catalogs, for you to fill in
npm run texts -- --complete         lists what is missing or invalid in any language
npm run texts -- --list LANG        prints the texts that LANG lacks, one per line, for a translator
npm run texts -- --list LANG --all  prints all texts, with their current translation
npm run texts -- --new fi_FI        creates a catalog for another language and country
npm run texts -- --take LANG FILE   imports lines of number, tab and translation
npm run texts -- --drop             removes unused texts from all catalogs

LANG is a catalog's name or how it begins: "pl", "de_DE.utf8.stavora_du".`

/** Finds a catalog by the beginning of its ID. If several match, returns the one of the main edition. */
function catalogNamed(name = '') {
  if (catalogIDs.includes(name)) return readCatalog(name)
  const matches = catalogIDs.filter(id => id.startsWith(name))
  const mainCatalogs = matches.filter(id => id.endsWith('.stavora'))
  if (mainCatalogs.length === 1) return readCatalog(mainCatalogs[0]!)
  console.error(`Which one? ${(matches.length ? matches : catalogIDs).join(' ')}`)
  process.exit(1)
}

const entries = requiredEntries()

async function addNewTexts() {
  for (const catalog of developerLanguages.map(readCatalog)) {
    const missing = findCatalogErrors(catalog, entries).filter(({ fault }) => fault === 'is missing')
    for (const { entry } of missing) {
      const texts = entry.section ? (catalog.sections[entry.section] ??= {}) : catalog.custom
      texts[entry.key] = englishText(entry).length > 1 ? Array<string>(pluralFormCount(catalog.id)).fill('') : ''
    }
    await writeCatalog(catalog)
    console.log(`${catalog.id}: ${missing.length} new`)
    for (const { entry } of missing) console.log(`  ${englishText(entry).join(' | ')}`)
  }
}

function printGaps() {
  for (const id of catalogIDs) {
    const errors = findCatalogErrors(readCatalog(id), entries)
    if (!errors.length) {
      console.log(`${id}: complete`)
      continue
    }
    const invalidTexts = errors.filter(({ fault }) => fault !== 'is missing')
    console.log(`${id}: ${errors.length - invalidTexts.length} missing, ${invalidTexts.length} wrong`)
    for (const { entry, fault } of invalidTexts) console.log(`  ${entry.key.split('-|-')[0]}: ${fault}`)
    process.exitCode = 1
  }
}

function list(name: string | undefined, isAll: boolean) {
  const catalog = catalogNamed(name)
  const listedEntries = isAll ? entries : findCatalogErrors(catalog, entries).map(({ entry }) => entry)
  console.log(linesForTranslator(catalog, listedEntries, isAll).join('\n'))
}

async function importTranslations(name?: string, file?: string) {
  const catalog = catalogNamed(name)
  // Without a file, read the standard input.
  const lines = readFileSync(file ?? 0, 'utf8').split(/\r?\n/)
  const { changedCatalog, count, faults } = applyTranslations(catalog, entries, lines)
  await writeCatalog(changedCatalog)
  for (const fault of faults) console.error(fault)
  const remainingErrors = findCatalogErrors(changedCatalog, entries)
  console.log(`${catalog.id}: ${count} taken, ${faults.length} not; ${remainingErrors.length} to go`)
  if (faults.length) process.exitCode = 1
}

async function createCatalog(name = '') {
  const id = `${name}.utf8.stavora`
  const tag = name.replace('_', '-')
  const isKnown = /^[a-z]{2,3}_[A-Z]{2}$/.test(name) && Intl.DateTimeFormat.supportedLocalesOf(tag).length > 0
  if (!isKnown || catalogIDs.includes(id)) {
    console.error(isKnown ? `${id} is there already.` : 'Which language, and where? Such as fi_FI')
    process.exit(1)
  }
  const months = Array.from({ length: 12 }, (_, month) => Date.UTC(2023, month))
  // 1 January 2023 was a Sunday.
  const weekdays = Array.from({ length: 7 }, (_, day) => Date.UTC(2023, 0, 1 + day))
  const DATETIME_FORMATS = {
    MONTH: formatNames(tag, months, { month: 'long' }),
    SHORTMONTH: formatNames(tag, months, { month: 'short' }),
    DAY: formatNames(tag, weekdays, { weekday: 'long' }),
    SHORTDAY: formatNames(tag, weekdays, { weekday: 'short' }),
  }
  await writeCatalog({ id, DATETIME_FORMATS, custom: {}, sections: {} })
  console.log(`${id} has the names of months and days. Its texts: npm run texts -- --list ${name}
Say in scripts/texts/styles.ts how it speaks to people, and in api/texts/plural.ts how it counts, unless as English does.`)
}

/** Returns the names of these months or weekdays, capitalized. */
function formatNames(tag: string, dates: number[], options: Intl.DateTimeFormatOptions): string[] {
  const { format } = new Intl.DateTimeFormat(tag, { ...options, timeZone: 'UTC' })
  return dates.map(date => format(date).replace(/^./u, letter => letter.toLocaleUpperCase(tag)))
}

async function dropUnused() {
  const usedKeys = new Set(entries.map(({ key }) => key))
  for (const catalog of catalogIDs.map(readCatalog)) {
    let count = 0
    for (const texts of [catalog.custom, ...Object.values(catalog.sections)]) {
      for (const key of Object.keys(texts)) {
        if (usedKeys.has(key)) continue
        delete texts[key]
        count++
      }
    }
    if (!count) continue
    await writeCatalog(catalog)
    console.log(`${catalog.id}: ${count} dropped`)
  }
}

const [task, ...args] = process.argv.slice(2)
if (!task) await addNewTexts()
else if (task === '--complete') printGaps()
else if (task === '--list') list(args[0], args.includes('--all'))
else if (task === '--new') await createCatalog(args[0])
else if (task === '--take') await importTranslations(...args)
else if (task === '--drop') await dropUnused()
else console.log(usage)
