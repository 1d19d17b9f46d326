import { readFileSync } from 'node:fs'
import { formCount } from '../api/texts/plural.ts'
import { catalogIDs, readCatalog } from '../app/i18n/catalogFiles.ts'
import { englishOf, neededEntries, ownLanguages } from '../app/i18n/neededEntries.ts'
import { gapsIn } from '../app/i18n/gaps.ts'
import { listed } from './texts/list.ts'
import { take } from './texts/take.ts'
import { writeCatalog } from './texts/writeCatalog.ts'

const usage = `npm run texts                       adds new texts to the English and the German catalog, for you to fill in
npm run texts -- --complete         tells what is missing or wrong in any language
npm run texts -- --list LANG        writes what LANG lacks, line by line, for whoever translates it
npm run texts -- --list LANG --all  the same with all texts, and what LANG says now
npm run texts -- --new fi_FI        begins a catalog for another language and its country
npm run texts -- --take LANG FILE   takes over lines of number, tab and translation
npm run texts -- --drop             drops what nobody reads any more from all catalogs

LANG is a catalog's name or how it begins: "pl", "de_DE.utf8.stavora_du".`

/** Of several catalogs with this beginning, the main one is meant. */
function catalogNamed(name = '') {
  const found = catalogIDs.filter(id => id.startsWith(name))
  const [id, other] = found.includes(name) ? [name] : found.filter(one => one.endsWith('.stavora'))
  if (id && !other) return readCatalog(id)
  console.error(`Which one? ${(found.length ? found : catalogIDs).join(' ')}`)
  process.exit(1)
}

const entries = neededEntries()

async function addNew() {
  for (const catalog of ownLanguages.map(readCatalog)) {
    const missing = gapsIn(catalog, entries).filter(({ fault }) => fault === 'is missing')
    for (const { entry } of missing) {
      const texts = entry.section ? (catalog.sections[entry.section] ??= {}) : catalog.custom
      texts[entry.key] = englishOf(entry).length > 1 ? Array<string>(formCount(catalog.id)).fill('') : ''
    }
    await writeCatalog(catalog)
    console.log(`${catalog.id}: ${missing.length} new`)
    for (const { entry } of missing) console.log(`  ${englishOf(entry).join(' | ')}`)
  }
}

function tellGaps() {
  for (const id of catalogIDs) {
    const gaps = gapsIn(readCatalog(id), entries)
    const missing = gaps.filter(({ fault }) => fault === 'is missing').length
    console.log(`${id}: ${gaps.length ? `${missing} missing, ${gaps.length - missing} wrong` : 'complete'}`)
    for (const { entry, fault } of gaps)
      if (fault !== 'is missing') console.log(`  ${entry.key.split('-|-')[0]}: ${fault}`)
    if (gaps.length) process.exitCode = 1
  }
}

function list(name: string | undefined, isAll: boolean) {
  const catalog = catalogNamed(name)
  const lacking = isAll ? entries : gapsIn(catalog, entries).map(({ entry }) => entry)
  console.log(listed(catalog, lacking, isAll).join('\n'))
}

async function takeFrom(name?: string, file?: string) {
  const { taken, count, faults } = take(catalogNamed(name), entries, readFileSync(file ?? 0, 'utf8').split(/\r?\n/))
  await writeCatalog(taken)
  faults.forEach(fault => console.error(fault))
  console.log(`${taken.id}: ${count} taken, ${faults.length} not; ${gapsIn(taken, entries).length} to go`)
  if (faults.length) process.exitCode = 1
}

async function begin(name = '') {
  const id = `${name}.utf8.stavora`
  const tag = name.replace('_', '-')
  const isKnown = /^[a-z]{2,3}_[A-Z]{2}$/.test(name) && Intl.DateTimeFormat.supportedLocalesOf(tag).length > 0
  if (!isKnown || catalogIDs.includes(id)) {
    console.error(isKnown ? `${id} is there already.` : 'Which language, and where? Such as fi_FI')
    process.exit(1)
  }
  const names = (count: number, options: Intl.DateTimeFormatOptions, dateOf: (at: number) => number) => {
    const { format } = new Intl.DateTimeFormat(tag, { ...options, timeZone: 'UTC' })
    return Array.from({ length: count }, (_, at) =>
      format(dateOf(at)).replace(/^./u, sign => sign.toLocaleUpperCase(tag)),
    )
  }
  const months = (month: 'long' | 'short') => names(12, { month }, at => Date.UTC(2023, at))
  // That year began with a Sunday.
  const days = (weekday: 'long' | 'short') => names(7, { weekday }, at => Date.UTC(2023, 0, 1 + at))
  const DATETIME_FORMATS = {
    MONTH: months('long'),
    SHORTMONTH: months('short'),
    DAY: days('long'),
    SHORTDAY: days('short'),
  }
  await writeCatalog({ id, DATETIME_FORMATS, custom: {}, sections: {} })
  console.log(`${id} has the names of months and days. Its texts: npm run texts -- --list ${name}
Say in scripts/texts/styles.ts how it speaks to people, and in api/texts/plural.ts how it counts, unless as English does.`)
}

async function drop() {
  const needed = new Set(entries.map(({ key }) => key))
  for (const catalog of catalogIDs.map(readCatalog)) {
    let count = 0
    for (const texts of [catalog.custom, ...Object.values(catalog.sections)])
      for (const key of Object.keys(texts).filter(one => !needed.has(one))) {
        delete texts[key]
        count++
      }
    if (!count) continue
    await writeCatalog(catalog)
    console.log(`${catalog.id}: ${count} dropped`)
  }
}

const [task, ...args] = process.argv.slice(2)
if (!task) await addNew()
else if (task === '--complete') tellGaps()
else if (task === '--list') list(args[0], args.includes('--all'))
else if (task === '--new') await begin(args[0])
else if (task === '--take') await takeFrom(...args)
else if (task === '--drop') await drop()
else console.log(usage)
