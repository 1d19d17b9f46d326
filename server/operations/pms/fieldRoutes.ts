import type { Answer, Id } from '../../../api/common.ts'
import {
  pmsTypes,
  type PmsCustomerList,
  type PmsFieldChange,
  type PmsFieldItem,
  type PmsFieldList,
} from '../../../api/operations/works/pmsFields.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { hasRight, requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema, scalarSchema, stringSchema } from '../../core/requests/schemas.ts'
import { requireWorkAccess } from '../works/openWork.ts'
import { invalidatePlanningRules } from '../works/days.ts'
import type { FieldRow } from '../works/pmsInterpreter.ts'
import { readListState } from './stayLists.ts'

const pmsField = objectSchema(
  {},
  {
    objType: { enum: pmsTypes },
    syncStatus: { enum: ['', 'noImport'] },
    objID: optionalIdSchema,
    meta: objectSchema(
      {},
      { activateFilter: scalarSchema, textFilter: { type: 'array', items: stringSchema(250), maxItems: 200 } },
    ),
  },
)

interface CustomerRequest {
  customerID: Id
  types?: string
}
const customerSchema = objectSchema<CustomerRequest>({ customerID: idSchema }, { types: stringSchema(200) })

/** Returns the reservation system in the request with its hotel, or throws if the user may not configure it. */
function requireCustomer(request: FastifyRequest<{ Querystring: CustomerRequest }>) {
  const customerID = Number(request.query.customerID)
  const customer = request.server.db.get<{ quorlID: number }>(
    'SELECT quorlID FROM apiCustomers WHERE ID = ?',
    customerID,
  )
  if (!customer) throw new HttpError(403, 'You don’t have permission to do this.')
  return { customerID, quorlID: requireRight(request, customer.quorlID, 'housekeeping', 'administrate') }
}

/** Returns the fields of a reservation system, each with its known values. */
function listFields(request: FastifyRequest<{ Querystring: CustomerRequest }>): PmsFieldList {
  const { customerID } = requireCustomer(request)
  const types = (request.query.types ?? pmsTypes.join()).split(',')
  const rows = request.server.db.all<FieldRow>('SELECT * FROM pmsFields WHERE customerID = ? ORDER BY ID', customerID)
  // Rows without a field ID are fields. The others are values of these fields.
  const rowsByField = Map.groupBy(rows, ({ fieldID }) => fieldID)
  const fields = (rowsByField.get(null) ?? []).filter(({ objType }) => types.includes(objType))
  return {
    success: true,
    pmsFields: fields.map(({ fieldID: _, meta, ...field }): PmsFieldItem => {
      const values = rowsByField.get(field.ID) ?? []
      return {
        ...field,
        meta: JSON.parse(meta),
        labels: values.map(({ ID, externalObjID, syncStatus, objID }) => ({
          ID,
          externalObjID,
          customerID,
          syncStatus,
          objID,
        })),
      }
    }),
  }
}

/** Changes what a field means, or one of its values. */
function changeField(request: FastifyRequest<{ Querystring: CustomerRequest; Body: PmsFieldChange }>): Answer {
  const { db } = request.server
  const { customerID, quorlID } = requireCustomer(request)
  const ID = Number(request.body.ID)
  const row = db.get<FieldRow>('SELECT * FROM pmsFields WHERE ID = ? AND customerID = ?', ID, customerID)
  if (!row) throw new HttpError(404, 'This no longer exists.')

  const { syncStatus, objID, objType, meta } = request.body.pmsField as Partial<PmsFieldItem>
  const labelID = Number(objID ?? 0) || null
  if (labelID && labelID !== row.objID) {
    const label = db.get('SELECT 1 FROM workLabels WHERE ID = ? AND quorlID = ?', labelID, quorlID)
    if (!label) throw new HttpError(409, 'This no longer exists.')
  }

  const changes: Partial<FieldRow> = {}
  if (syncStatus !== undefined) changes.syncStatus = syncStatus
  if (objID !== undefined) changes.objID = labelID
  // Only a field has a type, which also applies to its values.
  const isField = !row.fieldID
  if (isField && objType !== undefined) changes.objType = objType
  if (isField && meta) changes.meta = JSON.stringify(meta)
  db.transaction(() => {
    if (Object.keys(changes).length) db.update('pmsFields', ID, changes)
    invalidatePlanningRules(db, quorlID)
  })
  return { success: true }
}

/** Routes by which administrators define what the fields of their reservation system mean. */
export function pmsFieldRoutes(app: FastifyInstance) {
  const { db } = app

  app.get(
    '/api/pmsCustomers',
    { schema: { querystring: objectSchema<{ quorlID: Id }>({ quorlID: idSchema }) } },
    async (request): Promise<PmsCustomerList> => {
      // Managers see the problems with the list of stays, since they may be the ones who write it.
      const quorlID = requireWorkAccess(request, request.query.quorlID, 'housekeeping', 'manage')
      const canConfigure = hasRight(db, sessionOf(request).userID, quorlID, 'housekeeping', 'administrate')
      const customers = db.all<{ ID: number; name: string }>(
        'SELECT ID, name FROM apiCustomers WHERE quorlID = ? AND ? ORDER BY ID',
        quorlID,
        canConfigure ? 1 : 0,
      )
      return { success: true, customers, stayList: await readListState(db, quorlID) }
    },
  )

  app.get('/api/pmsFieldItems', { schema: { querystring: customerSchema } }, listFields)

  app.put(
    '/api/pmsFieldItems',
    { schema: { querystring: customerSchema, body: objectSchema<PmsFieldChange>({ ID: idSchema, pmsField }) } },
    changeField,
  )
}
