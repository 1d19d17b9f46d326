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

const columns = {
  name: 'sortName',
  createTime: 'createTime',
  ...Object.fromEntries(assetDates.map(date => [date, date])),
}
const orderSql = new Map(
  Object.entries(columns).flatMap(([key, column]) =>
    ['Asc', 'Desc'].map((end): [string, string] => [
      key + end,
      `${column} IS NULL, ${column} ${end.toUpperCase()}, ID ${end.toUpperCase()}`,
    ]),
  ),
)
// Pickers sort by "name", without a direction.
orderSql.set('name', orderSql.get('nameAsc')!)
const lastAction = 'lastChange DESC, ID DESC'

/** Converts the filters of an asset list to SQL conditions with named values. */
function conditions(db: Database, request: AssetListRequest, timezone: string) {
  const { name, status, typeID, locationID, dateFilters = [] } = request
  const values: Record<string, SQLInputValue> = {}
  const parts: string[] = []
  const add = (sql: string, more: Record<string, SQLInputValue>) => {
    parts.push(sql)
    Object.assign(values, more)
  }
  const descendantsOf = (ID: unknown) => JSON.stringify(nodesBelow(db, Number(ID)))
  if (name?.trim()) add('instr(folded(name), folded(:name))', { name: name.trim() })
  if (status) add('EXISTS (SELECT 1 FROM json_each(status) WHERE value = :status)', { status })
  if (Number(typeID)) add('assetTypeID IN (SELECT value FROM json_each(:types))', { types: descendantsOf(typeID) })
  if (Number(locationID))
    add('locationID IN (SELECT value FROM json_each(:places))', { places: descendantsOf(locationID) })
  for (const [at, { dateFilter, ...days }] of [request, ...dateFilters].entries()) {
    const between = (start: number, end: number) => ({ [`start${at}`]: start, [`end${at}`]: end })
    if (dateFilter === 'createTime') {
      const { start = 0, end = Number.MAX_SAFE_INTEGER } = periodOf(timezone, days)
      add(`createTime >= :start${at} AND createTime < :end${at}`, between(start, end))
    } else if (dateFilter) {
      const span = between(parseDay(days.periodStart) ?? -1e6, parseDay(days.periodEnd) ?? 1e7)
      add(`${dateFilter} BETWEEN :start${at} AND :end${at}`, span)
    }
  }
  return { sql: parts.map(part => ` AND ${part}`).join(''), values }
}

/** Minimum length at which a part of a serial number identifies a machine. */
const minFieldSearchLength = 4

/**
 * Searches each word in all texts of an asset, in the names of its type and location, and in its tags. Custom fields
 * are only searched for the whole input: a single part of a serial number would match many others.
 */
function wordConditions(db: Database, text: string, quorlIDs: string) {
  const searchWords = typedWords(text)
  if (!searchWords.length) return { sql: '', values: {} }
  const nodes = db
    .all<{ ID: number; name: string }>(
      `SELECT ID, name FROM treeNodes
       WHERE tree IN ('assetTypes', 'locations') AND parentID IS NOT NULL AND quorlID IN (SELECT value FROM json_each(?))`,
      quorlIDs,
    )
    .map(({ ID, name }) => ({ ID, words: ` ${[...foldWords(name), ...otherSpellings(name)].join(' ')}` }))
  const wholeText = foldWords(text).join(' ')
  const values: Record<string, SQLInputValue> = { whole: wholeText }
  const inWords = searchWords.map(({ spellings }, at) => {
    const matches = nodes.filter(({ words }) => spellings.some(one => words.includes(wordStart(one))))
    values[`nodes${at}`] = JSON.stringify(matches.flatMap(({ ID }) => nodesBelow(db, ID)))
    values[`code${at}`] = spellings[0]!
    const inTexts = spellings.map((one, index) => {
      values[`word${at}_${index}`] = one.length < 4 ? wordStart(one) : one
      return `instr(words, :word${at}_${index})`
    })
    const inNodes = `SELECT value FROM json_each(:nodes${at})`
    return `(${inTexts.join(' OR ')} OR assetTypeID IN (${inNodes}) OR locationID IN (${inNodes})
      OR EXISTS (SELECT 1 FROM tagObjects JOIN smartTags ON smartTags.ID = tagID
        WHERE objType = 'asset' AND objID = assets.ID AND lower(code) = :code${at}))`
  })
  const inFields = `length(:whole) >= ${minFieldSearchLength} AND EXISTS (
    SELECT 1 FROM customFieldValues WHERE poolID = customFieldPoolID AND instr(words, :whole))`
  return { sql: ` AND (${inWords.join(' AND ')} OR ${inFields})`, values }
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
  const words = wordConditions(db, request.q ?? '', quorlIDs)
  const filters = conditions(db, request, timezoneOf(db, session.userID))
  const withCounter = hasValue(request.meteringDevice) ? ' AND counterType IS NOT NULL' : ''
  return {
    condition: `quorlID IN (SELECT value FROM json_each(:quorlIDs))${withCounter}${words.sql}${filters.sql}`,
    values: { ...words.values, ...filters.values, quorlIDs },
    order: orderSql.get(request.sort ?? '') ?? lastAction,
  }
}

/** Returns the IDs of all assets that match the filters of a list. */
export function findAssets(db: Database, session: Session, asked: AssetListRequest, limit = -1): number[] {
  const { condition, values, order } = assetQuery(db, session, asked)
  return db
    .find<{ ID: number }>(`SELECT ID FROM assets WHERE ${condition} ORDER BY ${order} LIMIT ${limit}`, values)
    .map(({ ID }) => ID)
}
