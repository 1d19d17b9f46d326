import type { Answer, Id } from '../../api/common.ts'
import type {
  CustomFieldList,
  CustomFieldSaveRequest,
  DataTypeList,
  DataTypeSaveRequest,
  FieldModule,
} from '../../api/tasks/customFields.ts'
import { areas } from '../../api/org/entryTypes.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { quorlsWithArea, requireRight, type Action } from '../core/org/rights.ts'
import { invalidateTree } from '../core/org/trees.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
  unused,
} from '../core/requests/schemas.ts'
import { fieldsOfDataType, parseFieldRow, type CustomFieldRow } from './customFieldValues.ts'

/** A module with custom fields, and the permission to manage them. */
interface FieldModuleRight {
  module: FieldModule
  action: Action
}

/** Modules with custom fields, by the path of their routes. */
const modules: Record<string, FieldModuleRight> = {
  '/repairTypes': { module: 'repair', action: 'editCategoryTree' },
  '/assetManagement': { module: 'asset', action: 'administrate' },
}

interface Owned {
  ID: number
  quorlID: number
  name: string
}

/** Loads rows of all hotels in which the user may see the entries of this module. */
function readAll<Row extends { quorlID: number }>(request: FastifyRequest, module: FieldModule, sql: string): Row[] {
  const { db } = request.server
  const session = sessionOf(request)
  const { accessibleIDs } = visibleQuorls(db, session)
  const quorlIDs =
    module === 'repair' ? quorlsWithArea(db, session.userID, accessibleIDs, areas.repair.lock) : accessibleIDs
  return db.all<Row>(
    `${sql} WHERE module = ? AND quorlID IN (SELECT value FROM json_each(?)) ORDER BY quorlID, folded(name), ID`,
    module,
    JSON.stringify(quorlIDs),
  )
}

/**
 * Updates the name of a data type in all types that refer to it. If `name` is null, removes the data type from them.
 */
function renameInTypes(app: FastifyInstance, { ID, quorlID }: Pick<Owned, 'ID' | 'quorlID'>, name: string | null) {
  const hasDataTypeSql =
    "quorlID = ? AND tree IN ('repairTypes', 'guestTypes', 'assetTypes') AND fields ->> 'dataTypeID' = ?"
  if (name === null) {
    app.db.run(
      `UPDATE treeNodes SET fields = json_remove(fields, '$.dataTypeID', '$.dataTypeName') WHERE ${hasDataTypeSql}`,
      quorlID,
      ID,
    )
  } else {
    app.db.run(
      `UPDATE treeNodes SET fields = json_set(fields, '$.dataTypeName', ?) WHERE ${hasDataTypeSql}`,
      name,
      quorlID,
      ID,
    )
  }
  for (const tree of ['repairTypes', 'guestTypes', 'assetTypes'] as const) invalidateTree(app, tree, [quorlID])
}

/** Stores which fields a data type has, in this order. */
function writeFields(
  db: Database,
  { ID, quorlID }: Pick<Owned, 'ID' | 'quorlID'>,
  module: FieldModule,
  fieldIDs: Id[],
) {
  db.run('DELETE FROM dataTypeFields WHERE dataTypeID = ?', ID)
  db.run(
    `INSERT INTO dataTypeFields (dataTypeID, pos, customFieldID)
     SELECT ?, min(key), customFields.ID FROM json_each(?) JOIN customFields ON customFields.ID = value
     WHERE quorlID = ? AND module = ? GROUP BY customFields.ID`,
    ID,
    JSON.stringify(fieldIDs.map(Number)),
    quorlID,
    module,
  )
}

/** Returns the name without superfluous spaces. Throws if it is empty. */
const requireName = (name: string) => {
  const trimmed = name.replace(/\s+/g, ' ').trim()
  if (!trimmed) throw new HttpError(400, 'Please enter name')
  return trimmed
}

const limitSchema = {
  anyOf: [{ type: 'number' }, { enum: [null, ''] }, { type: 'string', pattern: '^-?[0-9]{1,12}([.][0-9]{1,6})?$' }],
}
const options = {
  type: 'array',
  items: objectSchema({ value: stringSchema(250, 1), label: stringSchema(250, 1) }),
  maxItems: 200,
  nullable: true,
}
const fieldBody = objectSchema<CustomFieldSaveRequest>(
  {
    name: stringSchema(250),
    fieldType: { enum: ['string', 'text', 'number', 'bool', 'date', 'datetime', 'select', 'radio'] },
  },
  {
    isRequired: nullableStringSchema(10),
    cfID: unused,
    quorlID: optionalIdSchema,
    meta: {
      ...objectSchema(
        {},
        {
          min: limitSchema,
          max: limitSchema,
          steps: limitSchema,
          options,
          verticalOrient: scalarSchema,
          hideDate: scalarSchema,
          hideTime: scalarSchema,
        },
      ),
      nullable: true,
    },
  },
)
const typeBody = objectSchema<DataTypeSaveRequest>(
  { name: stringSchema(250) },
  {
    dataTypeID: optionalIdSchema,
    quorlID: optionalIdSchema,
    customFieldsList: {
      type: 'array',
      items: objectSchema({ customFieldID: idSchema }),
      maxItems: 200,
      nullable: true,
    },
  },
)
const listBody = objectSchema<{ module: FieldModule }>({ module: { enum: ['repair', 'asset'] } })

interface ListedField extends CustomFieldRow {
  quorlID: number
  useCount: number
}

const selectFieldsSql = `
  SELECT ID, quorlID, name, fieldType, isRequired, meta, coalesce(count, 0) AS useCount
  FROM customFields LEFT JOIN (
    SELECT customFieldID, count(*) AS count FROM customFieldValues AS stored
    WHERE EXISTS (SELECT 1 FROM json_each(stored.value) AS held WHERE held.value != '')
      -- Only current pools: an entry gets a new one whenever it is saved.
      AND (EXISTS (SELECT 1 FROM taskVersions WHERE customFieldPoolID = poolID)
        OR EXISTS (SELECT 1 FROM assets WHERE customFieldPoolID = poolID))
    GROUP BY customFieldID
  ) ON customFieldID = ID`

/** Routes for administrators: custom fields, and data types, which are named sets of such fields. */
export function dataTypes(app: FastifyInstance) {
  const { db } = app

  app.post('/customField/listDataTypes', { schema: { body: listBody } }, (request): DataTypeList => {
    const types = readAll<Owned>(request, request.body.module, 'SELECT ID, quorlID, name FROM dataTypes')
    const listDataTypes = types.map(type => ({ ...type, customFields: fieldsOfDataType(db, type.ID) }))
    return { success: true, listDataTypes }
  })

  app.post('/customField/listCustomFields', { schema: { body: listBody } }, (request): CustomFieldList => {
    const fields = readAll<ListedField>(request, request.body.module, selectFieldsSql)
    return { success: true, listCustomFields: fields.map(parseFieldRow) }
  })

  for (const [path, fieldModule] of Object.entries(modules)) {
    app.post(`${path}/saveDataType`, { schema: { body: typeBody } }, (request): Answer => {
      saveDataType(request, fieldModule, request.body)
      return { success: true }
    })

    app.post<{ Params: { ID: string } }>(`${path}/deleteDataType/:ID`, (request): Answer => {
      const type = requireOwned(request, fieldModule, 'dataTypes', request.params.ID)
      db.transaction(() => {
        db.run('DELETE FROM dataTypes WHERE ID = ?', type.ID)
        renameInTypes(app, type, null)
      })
      return { success: true }
    })

    app.post(`${path}/createCustomField`, { schema: { body: fieldBody } }, (request): Answer => {
      const { module, action } = fieldModule
      const quorlID = requireRight(request, Number(request.body.quorlID), module, action)
      db.insert('customFields', { quorlID, module, ...fieldColumns(request.body) })
      return { success: true }
    })

    app.post<{ Params: { ID: string }; Body: CustomFieldSaveRequest }>(
      `${path}/editCustomField/:ID`,
      { schema: { body: fieldBody } },
      (request): Answer => {
        const field = requireOwned(request, fieldModule, 'customFields', request.params.ID)
        db.update('customFields', field.ID, fieldColumns(request.body))
        return { success: true }
      },
    )

    app.post<{ Params: { ID: string } }>(`${path}/deleteCustomField/:ID`, (request): Answer => {
      const field = requireOwned(request, fieldModule, 'customFields', request.params.ID)
      db.run('DELETE FROM customFields WHERE ID = ?', field.ID)
      return { success: true }
    })
  }
}

/** Returns a data type or field of this module, or throws if the user may not change it. */
function requireOwned(
  request: FastifyRequest,
  { module, action }: FieldModuleRight,
  table: 'dataTypes' | 'customFields',
  ID: unknown,
): Owned {
  const row = request.server.db.get<Owned>(
    `SELECT ID, quorlID, name FROM ${table} WHERE module = ? AND ID = ?`,
    module,
    Number(ID) || 0,
  )
  if (!row) throw new HttpError(404, 'This no longer exists.')
  requireRight(request, row.quorlID, module, action)
  return row
}

/** Creates or changes a data type with its fields. */
function saveDataType(request: FastifyRequest, fieldModule: FieldModuleRight, body: DataTypeSaveRequest) {
  const { server: app } = request
  const { db } = app
  const { module, action } = fieldModule
  const name = requireName(body.name)
  const existing = body.dataTypeID ? requireOwned(request, fieldModule, 'dataTypes', body.dataTypeID) : undefined
  const quorlID = existing?.quorlID ?? requireRight(request, Number(body.quorlID), module, action)
  const fieldIDs = (body.customFieldsList ?? []).map(field => field.customFieldID)
  db.transaction(() => {
    const ID = existing?.ID ?? db.insert('dataTypes', { quorlID, module, name })
    writeFields(db, { ID, quorlID }, module, fieldIDs)
    if (existing && existing.name !== name) {
      db.update('dataTypes', ID, { name })
      renameInTypes(app, existing, name)
    }
  })
}

const fieldColumns = ({ name, fieldType, isRequired, meta }: CustomFieldSaveRequest) => ({
  name: requireName(name),
  fieldType,
  isRequired: isRequired === 'Y' ? 'Y' : 'N',
  meta: JSON.stringify(meta ?? {}),
})
