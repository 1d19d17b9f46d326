import {
  assetExportColumns,
  assetExportFields,
  type AssetExportField,
  type AssetExportRequest,
  type ReadingsExportRequest,
} from '../../../api/assetExport.ts'
import type { FastifyInstance, FastifyReply } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { sessionOf } from '../../core/access.ts'
import { publicAddress } from '../../core/address.ts'
import { inPieces, makeAside } from '../../core/aside.ts'
import { namesOf, type Names } from '../../core/names.ts'
import { timezoneOf } from '../../core/people.ts'
import { periodOf } from '../../core/period.ts'
import { Refusal } from '../../core/refusal.ts'
import { record, text, textOrNull } from '../../core/schemas.ts'
import type { Cell, SheetForm } from '../../core/spreadsheet.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { allPathNames } from '../../tasks/categories.ts'
import { configurationIn } from './configuration.ts'
import { featureTexts } from './featureTexts.ts'
import { askedAssets, assetFilters } from './list.ts'
import { assetRecord, findAsset, type AssetRow } from './rows.ts'

interface Row {
  row: AssetRow
  asset: ReturnType<typeof assetRecord>
  names: Names
  /** The names from the top down to a type or place. */
  path(nodeID: number | null): string[]
  label(list: 'statuses' | 'counterTypes', key: string): string
  features: string
  link: string
}

const columns: Record<AssetExportField, { width?: number; cell: (row: Row) => Cell }> = {
  name: { width: 32, cell: ({ row }) => row.name },
  description: { width: 40, cell: ({ row }) => row.description },
  supplier: { width: 24, cell: ({ row }) => row.supplier },
  assetStatus: { cell: ({ asset, label }) => asset.status.map(key => label('statuses', key)).join(', ') },
  assetType: { width: 20, cell: ({ row, path }) => path(row.assetTypeID).at(-1) ?? '' },
  typePath: { width: 30, cell: ({ row, path }) => path(row.assetTypeID).join(' > ') },
  location: {
    width: 30,
    cell: ({ row, asset, path }) => [path(row.locationID).join(' > '), asset.meta.locExtra].filter(Boolean).join(', '),
  },
  purchaseDate: { width: 12, cell: ({ asset }) => asset.purchaseDate },
  purchaseCost: { width: 12, cell: ({ row }) => row.purchaseCost },
  firstUseDate: { width: 12, cell: ({ asset }) => asset.firstUseDate },
  warrantyEnd: { width: 12, cell: ({ asset }) => asset.warrantyEnd },
  endOfLife: { width: 12, cell: ({ asset }) => asset.endOfLife },
  counterType: { cell: ({ row, label }) => (row.counterType ? label('counterTypes', row.counterType) : '') },
  counterUnit: { width: 10, cell: ({ row }) => row.counterUnit },
  counterValue: { width: 12, cell: ({ row }) => row.counterValue },
  counterFactor: { width: 12, cell: ({ row }) => (row.counterType ? row.counterFactor : null) },
  additionalFeatures: { width: 40, cell: ({ features }) => features },
  addedOn: { width: 18, cell: ({ row, names }) => names.clock(row.createTime) },
  addedBy: { width: 24, cell: ({ row, names }) => names.person(row.createrID) },
  url: { width: 40, cell: ({ link }) => link },
}

/** More than this no program opens with pleasure. */
const mostRows = 50_000
const atOnce = 200
const format = { enum: ['csv', 'xlsx'] }

interface Reading {
  ID: number
  value: number
  measurementTime: number
  createrID: number
}

const sendSheet = async (reply: FastifyReply, form: SheetForm, rows: AsyncIterable<Cell[][]>) =>
  reply.type(form.format === 'csv' ? 'application/json' : 'text/plain').send(await makeAside('makeSheet', form, rows))

function labelsIn(texts: Texts): Row['label'] {
  const configuration = configurationIn(texts)
  return (list, key) => configuration[list].find(one => one.key === key)?.label ?? key
}

/** What the list shows, as tables for the usual programs: its assets, and what was read from them. */
export function assetExports(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: AssetExportRequest }>(
    '/assetManagement/amExport/assets',
    {
      schema: {
        body: record(
          { reportFields: { type: 'array', items: { enum: assetExportFields }, minItems: 1, maxItems: 20 } },
          { ...assetFilters, format },
        ),
      },
    },
    async (request, reply) => {
      const { reportFields, format = 'xlsx', ...asked } = request.body
      const session = sessionOf(request)
      const texts = textsFor(db, session.userID)
      const timezone = timezoneOf(db, session.userID)
      const label = labelsIn(texts)
      const { condition, values, order } = askedAssets(db, session, asked)
      const found = db.find<{ ID: number }>(
        `SELECT ID FROM assets WHERE ${condition} ORDER BY ${order} LIMIT ${mostRows}`,
        values,
      )
      const chosen = assetExportColumns(texts)
        .filter(({ key }) => reportFields.includes(key))
        .map(({ key, label }) => ({ label, ...columns[key] }))

      async function* rows() {
        for await (const piece of inPieces(found, atOnce)) {
          const assets = db.all<AssetRow>(
            `SELECT assets.* FROM json_each(?) AS asked JOIN assets ON assets.ID = asked.value ORDER BY asked.key`,
            JSON.stringify(piece.map(({ ID }) => ID)),
          )
          const names = namesOf(db, { people: assets.map(({ createrID }) => createrID) }, texts, timezone)
          const nodes = assets.flatMap(({ assetTypeID, locationID }) => [assetTypeID ?? 0, locationID ?? 0])
          const paths = allPathNames(db, [...new Set(nodes)])
          const features = featureTexts(db, assets, texts, names)
          yield assets.map(row => {
            const all: Row = {
              row,
              asset: assetRecord(row),
              names,
              path: nodeID => paths.get(nodeID ?? 0) ?? [],
              label,
              features: features.get(row.customFieldPoolID ?? 0) ?? '',
              link: `${publicAddress(app)}#!/assets/detail/${row.ID}`,
            }
            return chosen.map(({ cell }) => cell(all))
          })
        }
      }
      const heads = chosen.map(({ label, width }) => ({ label, width }))
      return sendSheet(reply, { format, locale: texts.locale, columns: heads, asAnswer: true }, rows())
    },
  )

  app.post<{ Body: ReadingsExportRequest }>(
    '/assetManagement/amExport/assetmeasurements',
    {
      schema: {
        body: record(
          { duration: text(40) },
          { ...assetFilters, fromDate: textOrNull(10), toDate: textOrNull(10), format },
        ),
      },
    },
    async (request, reply) => {
      const { duration, fromDate, toDate, format = 'xlsx', ...asked } = request.body
      const session = sessionOf(request)
      const texts = textsFor(db, session.userID)
      const { t } = texts
      const timezone = timezoneOf(db, session.userID)
      const period = periodOf(timezone, { periodStart: fromDate, periodEnd: toDate })
      if (duration !== 'all' && (period.start === undefined || period.end === undefined)) {
        throw new Refusal(400, 'Please enter a valid date')
      }
      const { start, end } = duration === 'all' ? { start: 0, end: Number.MAX_SAFE_INTEGER } : period
      const { condition, values, order } = askedAssets(db, session, asked)
      const within = 'measurementTime >= :from AND measurementTime < :until'
      const between = { from: start!, until: end! }
      const assets = db.find<{ ID: number }>(`SELECT ID FROM assets WHERE ${condition} ORDER BY ${order}`, values)
      const readOnes: number[] = []
      let left = mostRows
      for await (const piece of inPieces(assets, 1000)) {
        const counts = db.find<{ assetID: number; count: number }>(
          `SELECT assetID, count(*) AS count FROM (SELECT assetID FROM assetMeasurements
             WHERE assetID IN (SELECT value FROM json_each(:piece)) AND ${within} LIMIT :most)
           GROUP BY assetID`,
          { ...between, piece: JSON.stringify(piece.map(({ ID }) => ID)), most: left + 1 },
        )
        const found = new Map(counts.map(({ assetID, count }) => [assetID, count]))
        for (const { ID } of piece) {
          left -= found.get(ID) ?? 0
          if (found.has(ID)) readOnes.push(ID)
        }
        if (left < 0) {
          throw new Refusal(400, t('These are too many readings for one file. Please choose a shorter time.', 'asset'))
        }
      }
      const label = labelsIn(texts)

      /** Some meters are read every few minutes. */
      function* readings() {
        for (const ID of readOnes) {
          const asset = findAsset(db, ID)
          // Somebody may delete it meanwhile.
          if (!asset) continue
          let last = { measurementTime: 0, ID: 0 }
          for (let isMore = true; isMore;) {
            const page = db.find<Reading>(
              `SELECT ID, value, measurementTime, createrID FROM assetMeasurements
               WHERE assetID = :assetID AND ${within} AND (measurementTime, ID) > (:time, :last)
               ORDER BY measurementTime, ID LIMIT ${atOnce}`,
              { ...between, assetID: ID, time: last.measurementTime, last: last.ID },
            )
            for (const reading of page) yield { asset, reading }
            last = page.at(-1) ?? last
            isMore = page.length === atOnce
          }
        }
      }
      function cells(piece: { asset: AssetRow; reading: Reading }[]): Cell[][] {
        const names = namesOf(db, { people: piece.map(({ reading }) => reading.createrID) }, texts, timezone)
        const paths = allPathNames(db, [...new Set(piece.map(({ asset }) => asset.locationID ?? 0))])
        return piece.map(({ asset, reading }) => [
          asset.name,
          (paths.get(asset.locationID ?? 0) ?? []).join(' > '),
          asset.counterType && label('counterTypes', asset.counterType),
          names.clock(reading.measurementTime),
          reading.value,
          asset.counterUnit,
          names.person(reading.createrID),
        ])
      }
      async function* rows() {
        let piece: { asset: AssetRow; reading: Reading }[] = []
        for (const one of readings()) {
          if (piece.push(one) < atOnce) continue
          yield cells(piece)
          piece = []
          await setImmediate()
        }
        yield cells(piece)
      }
      const heads = [
        { label: t('Asset', 'asset'), width: 32 },
        { label: t('Location', 'asset'), width: 30 },
        { label: t('Counter type', 'asset') },
        { label: t('Time', 'asset'), width: 18 },
        { label: t('Reading', 'asset') },
        { label: t('Unit', 'asset'), width: 8 },
        { label: t('Read by', 'asset'), width: 24 },
      ]
      return sendSheet(reply, { format, locale: texts.locale, columns: heads, asAnswer: true }, rows())
    },
  )
}
