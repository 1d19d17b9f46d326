import type { ListedObjects, MetaType, MetaTypes } from '../../api/account/settings.ts'
import type { FastifyInstance } from 'fastify'
import { visibleQuorls } from '../core/org/directory.ts'
import { sessionOf } from '../core/org/access.ts'
import { objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { itemOf, type Entry } from './entry.ts'
import { entryReader } from './requireEntry.ts'

interface Row extends Pick<MetaType, 'type' | 'name'> {
  ID: number
  choices: string
}

interface MetaRow {
  kind: string
  entryID: number
  dayID: number
  metaTypeID: number
  value: string
}

/** Routes for the custom fields that hotels define for their entries. */
export function metaRoutes(app: FastifyInstance) {
  app.get('/meta/getMetaTypes.json', (request): MetaTypes => {
    const rows = app.db.all<Row>(
      'SELECT ID, type, name, choices FROM metaTypes WHERE quorlID IN (SELECT value FROM json_each(?)) ORDER BY ID',
      JSON.stringify(visibleQuorls(app.db, sessionOf(request)).accessibleIDs),
    )
    return { success: true, types: Object.fromEntries(rows.map(row => [row.ID, describe(row)])) }
  })

  // Returns the rows of a live table in a text. A filter is the ID of a field with a value, such as "12:Pool". Entries
  // must match all filters.
  app.post(
    '/meta/getListObjects.json',
    {
      schema: {
        body: objectSchema<{ f: string[] }>({ f: { type: 'array', items: stringSchema(1000), maxItems: 20 } }),
      },
    },
    (request): ListedObjects => {
      // The filters are URL-encoded. Split them at the first colon, since the value may contain others.
      const decodedFilters = request.body.f.map(filter => new URLSearchParams(`f=${filter}`).get('f')!)
      const filters = decodedFilters.map(filter => filter.split(/:(.*)/s))
      const rows = app.db.all<MetaRow>(
        `SELECT * FROM entryMeta
         WHERE (kind, entryID, dayID) IN (
           SELECT kind, entryID, dayID FROM entryMeta JOIN json_each(?) AS filter
             ON metaTypeID = CAST(filter.value ->> 0 AS INTEGER) AND entryMeta.value = filter.value ->> 1
           GROUP BY kind, entryID, dayID HAVING count(*) = ?)
         ORDER BY kind, entryID, dayID LIMIT 10000`,
        JSON.stringify(filters),
        filters.length,
      )
      const { findReadable } = entryReader(app.db, sessionOf(request))
      const objects = new Map<Entry, ListedObjects['objects'][number]>()
      const metaData: ListedObjects['metaData'] = {}
      for (const { kind, entryID, dayID, metaTypeID, value } of rows) {
        const entry = findReadable({ kind, ID: entryID, dayID })
        if (!entry) continue
        const { itemType, itemID, info } = itemOf(entry)
        objects.set(entry, { type: itemType, ID: itemID, info, curentVersion: { title: entry.title } })
        // The values by type of entry, ID of the entry, and ID of the field.
        const entriesOfType = (metaData[itemType] ??= {})
        const fields = (entriesOfType[itemID] ??= {})
        const values = (fields[metaTypeID] ??= [])
        values.push(value)
      }
      return { success: true, objects: [...objects.values()], metaData }
    },
  )
}

function describe({ type, name, choices }: Row): MetaType {
  if (type === 'tag' || type === 'text') return { type, name }
  const names: string[] = JSON.parse(choices)
  return { type, name, select: names.map((choice, index) => ({ ID: index + 1, name: choice })) }
}
