import { assetDates, type AssetListRequest } from '../../../api/operations/assets.ts'
import { hasValue } from '../../../api/common.ts'
import { parseDay } from '../../../api/time/days.ts'
import { wordStart, foldWords, otherSpellings } from '../../../api/texts/words.ts'
import type { SQLInputValue } from 'node:sqlite'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOf } from '../../core/org/people.ts'
import { nodesBelow } from '../../core/org/trees.ts'
import {
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { periodOf } from '../../core/time/period.ts'
import { typedWords } from '../../search/words.ts'
import { assetQuorls } from './rights.ts'

/** The SQL order for each value of `sort`, such as "nameAsc" or "purchaseDateDesc". Empty values come last. */
const orderSql = new Map<string, string>()
const sortableColumns = {
  name: 'sortName',
  createTime: 'createTime',
  ...Object.fromEntries(assetDates.map(date => [date, date])),
}
for (const [key, column] of Object.entries(sortableColumns)) {
  orderSql.set(`${key}Asc`, `${column} IS NULL, ${column} ASC, ID ASC`)
  orderSql.set(`${key}Desc`, `${column} IS NULL, ${column} DESC, ID DESC`)
}
// Pickers sort by "name", without a direction.
orderSql.set('name', orderSql.get('nameAsc')!)
const defaultOrderSql = 'lastChange DESC, ID DESC'

/** An SQL condition with its named values. */
interface Condition {
  sql: string
  values: Record<string, SQLInputValue>
}

/** Converts the filters of an asset list to an SQL condition that begins with "AND". Empty if there are no filters. */
function filterCondition(db: Database, request: AssetListRequest, timezone: string): Condition {
  const { name, status, typeID, locationID, dateFilters = [] } = request
  const conditions: Condition[] = []
  if (name?.trim()) {
    conditions.push({ sql: 'instr(folded(name), folded(:name))', values: { name: name.trim() } })
  }
  if (status) {
    conditions.push({ sql: 'EXISTS (SELECT 1 FROM json_each(status) WHERE value = :status)', values: { status } })
  }
  if (Number(typeID)) {
    const types = JSON.stringify(nodesBelow(db, Number(typeID)))
    conditions.push({ sql: 'assetTypeID IN (SELECT value FROM json_each(:types))', values: { types } })
  }
  if (Number(locationID)) {
    const places = JSON.stringify(nodesBelow(db, Number(locationID)))
    conditions.push({ sql: 'locationID IN (SELECT value FROM json_each(:places))', values: { places } })
  }
  // The request can contain one filter by date itself, and others in a list.
  for (const [index, filter] of [request, ...dateFilters].entries()) {
    if (filter.dateFilter) conditions.push(dateCondition(filter, index, timezone))
  }
  return {
    sql: conditions.map(({ sql }) => ` AND ${sql}`).join(''),
    values: Object.assign({}, ...conditions.map(({ values }) => values)),
  }
}

type DateFilter = Pick<AssetListRequest, 'dateFilter' | 'periodStart' | 'periodEnd'>

/** `index` makes the names of the values unique, since there can be several filters by date. */
function dateCondition({ dateFilter, ...period }: DateFilter, index: number, timezone: string): Condition {
  const startName = `start${index}`
  const endName = `end${index}`
  if (dateFilter === 'createTime') {
    const { start = 0, end = Number.MAX_SAFE_INTEGER } = periodOf(timezone, period)
    return {
      sql: `createTime >= :${startName} AND createTime < :${endName}`,
      values: { [startName]: start, [endName]: end },
    }
  }
  // The other dates are stored as days.
  const firstDay = parseDay(period.periodStart) ?? -1e6
  const lastDay = parseDay(period.periodEnd) ?? 1e7
  return {
    sql: `${dateFilter} BETWEEN :${startName} AND :${endName}`,
    values: { [startName]: firstDay, [endName]: lastDay },
  }
}

/** Minimum length at which a part of a serial number identifies a machine. */
const minFieldSearchLength = 4

/**
 * Searches each word in all texts of an asset, in the names of its type and location, and in its tags. Custom fields
 * are only searched for the whole input: a single part of a serial number would match many others.
 */
function searchCondition(db: Database, text: string, quorlIDs: string): Condition {
  const searchWords = typedWords(text)
  if (!searchWords.length) return { sql: '', values: {} }
  const nodes = readNodeWords(db, quorlIDs)
  const values: Record<string, SQLInputValue> = { whole: foldWords(text).join(' ') }
  const wordConditions = searchWords.map(({ spellings }, wordIndex) => {
    const matchingNodes = nodes.filter(({ words }) => spellings.some(spelling => words.includes(wordStart(spelling))))
    values[`nodes${wordIndex}`] = JSON.stringify(matchingNodes.flatMap(({ ID }) => nodesBelow(db, ID)))
    values[`code${wordIndex}`] = spellings[0]!
    const inTexts = spellings.map((spelling, spellingIndex) => {
      const name = `word${wordIndex}_${spellingIndex}`
      // Short words only match the beginning of a word.
      values[name] = spelling.length < 4 ? wordStart(spelling) : spelling
      return `instr(words, :${name})`
    })
    const inNodes = `SELECT value FROM json_each(:nodes${wordIndex})`
    return `(${inTexts.join(' OR ')} OR assetTypeID IN (${inNodes}) OR locationID IN (${inNodes})
      OR EXISTS (SELECT 1 FROM tagObjects JOIN smartTags ON smartTags.ID = tagID
        WHERE objType = 'asset' AND objID = assets.ID AND lower(code) = :code${wordIndex}))`
  })
  const inFields = `length(:whole) >= ${minFieldSearchLength} AND EXISTS (
    SELECT 1 FROM customFieldValues WHERE poolID = customFieldPoolID AND instr(words, :whole))`
  return { sql: ` AND (${wordConditions.join(' AND ')} OR ${inFields})`, values }
}

/** Returns the searchable words of all types and locations, with a space before each word. */
function readNodeWords(db: Database, quorlIDs: string) {
  const nodes = db.all<{ ID: number; name: string }>(
    `SELECT ID, name FROM treeNodes
     WHERE tree IN ('assetTypes', 'locations') AND parentID IS NOT NULL AND quorlID IN (SELECT value FROM json_each(?))`,
    quorlIDs,
  )
  return nodes.map(({ ID, name }) => ({ ID, words: ` ${[...foldWords(name), ...otherSpellings(name)].join(' ')}` }))
}

const dateFilter = { enum: ['', 'createTime', ...assetDates] }

export const assetFilters = {
  quorlID: optionalIdSchema,
  name: nullableStringSchema(250),
  status: nullableStringSchema(50),
  sort: nullableStringSchema(50),
  dateFilter,
  dateFilters: {
    type: 'array',
    items: objectSchema({ dateFilter, periodStart: stringSchema(20), periodEnd: stringSchema(20) }),
    maxItems: assetDates.length + 1,
  },
  periodStart: nullableStringSchema(20),
  periodEnd: nullableStringSchema(20),
  typeID: optionalIdSchema,
  locationID: optionalIdSchema,
  q: nullableStringSchema(1000),
  first: optionalIdSchema,
  meteringDevice: scalarSchema,
}

/** Returns the requested hotels, limited to those whose assets the user may see. */
export function requestedQuorls(db: Database, session: Session, { quorlID }: AssetListRequest): number[] {
  const visible = assetQuorls(db, session)
  return Number(quorlID) ? visible.filter(ID => ID === Number(quorlID)) : visible
}

/** Returns SQL for the requested assets that the user may see: a condition with its values, and the order. */
export function assetQuery(db: Database, session: Session, request: AssetListRequest) {
  const quorlIDs = JSON.stringify(requestedQuorls(db, session, request))
  const search = searchCondition(db, request.q ?? '', quorlIDs)
  const filters = filterCondition(db, request, timezoneOf(db, session.userID))
  const hasMeterSql = hasValue(request.meteringDevice) ? ' AND counterType IS NOT NULL' : ''
  return {
    condition: `quorlID IN (SELECT value FROM json_each(:quorlIDs))${hasMeterSql}${search.sql}${filters.sql}`,
    values: { ...search.values, ...filters.values, quorlIDs },
    order: orderSql.get(request.sort ?? '') ?? defaultOrderSql,
  }
}

/** Returns the IDs of all assets that match the filters of a list. */
export function findAssets(db: Database, session: Session, request: AssetListRequest, limit = -1): number[] {
  const { condition, values, order } = assetQuery(db, session, request)
  const rows = db.find<{ ID: number }>(
    `SELECT ID FROM assets WHERE ${condition} ORDER BY ${order} LIMIT ${limit}`,
    values,
  )
  return rows.map(({ ID }) => ID)
}
