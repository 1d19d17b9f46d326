import { hasValue, type Answer, type Flag, type Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema, scalarSchema, stringSchema } from '../../core/requests/schemas.ts'
import { treeEditRoutes } from '../../entries/trees/treeEditor.ts'
import { typeErrors } from '../../tasks/typeTrees.ts'
import type { TypeFields } from './typeFields.ts'

interface TypeRequest {
  name: string
  typeID?: Id
  dataTypeID?: Id | null
  parentID?: Id | null
  inheritCustomFields?: Flag
}

/**
 * Returns the custom fields that an asset type defines. A type without its own data type inherits the fields of its
 * parent.
 */
function readTypeFields(db: Database, quorlID: number, { dataTypeID, inheritCustomFields }: TypeRequest): TypeFields {
  const dataType = db.get<{ ID: number; name: string }>(
    "SELECT ID, name FROM dataTypes WHERE ID = ? AND quorlID = ? AND module = 'asset'",
    Number(dataTypeID) || 0,
    quorlID,
  )
  if (Number(dataTypeID) && !dataType) throw new HttpError(400, 'Someone else has deleted this data type')
  return {
    dataTypeID: dataType?.ID,
    dataTypeName: dataType?.name,
    inheritCustomFields: hasValue(inheritCustomFields),
  }
}

/** Routes for editing the types of assets. */
export function assetTypeEditRoutes(app: FastifyInstance) {
  const { db } = app
  const types = treeEditRoutes(app, {
    tree: 'assetTypes',
    right: () => ['asset', 'administrate'],
    errors: { ...typeErrors, belowItself: () => new HttpError(400, 'A list can not be child of itself') },
  })

  function save(request: FastifyRequest, type: TypeRequest): Answer {
    const node = { ...type, ID: type.typeID || undefined }
    return types.save(request, node, (quorlID, previousFields) => ({
      ...previousFields,
      ...readTypeFields(db, quorlID, type),
    }))
  }

  app.post(
    '/assetManagement/saveType',
    {
      schema: {
        body: objectSchema<TypeRequest>(
          { name: stringSchema(250) },
          {
            typeID: optionalIdSchema,
            dataTypeID: optionalIdSchema,
            parentID: optionalIdSchema,
            inheritCustomFields: scalarSchema,
          },
        ),
      },
    },
    request => save(request, request.body),
  )

  app.post(
    '/assetManagement/saveParentAssetType',
    {
      schema: {
        body: objectSchema<{ typeID: Id; dataTypeID?: Id | null }>(
          { typeID: idSchema },
          { dataTypeID: optionalIdSchema },
        ),
      },
    },
    request => {
      const { name } = types.open(request, request.body.typeID)
      return save(request, { ...request.body, name })
    },
  )

  app.post(
    '/assetManagement/deleteType',
    {
      schema: {
        body: objectSchema<{ assetTypeID: Id; recursive?: Flag }>(
          { assetTypeID: idSchema },
          { recursive: scalarSchema },
        ),
      },
    },
    request => {
      const { assetTypeID, recursive } = request.body
      // Assets of the deleted types get the parent type. If that is the root type, the asset form asks for a more
      // specific one.
      const moveAssets = (parentID: number, deletedIDs: number[]) =>
        db.run(
          'UPDATE assets SET assetTypeID = ? WHERE assetTypeID IN (SELECT value FROM json_each(?))',
          parentID,
          JSON.stringify(deletedIDs),
        )
      return types.remove(request, assetTypeID, hasValue(recursive), moveAssets)
    },
  )

  app.patch<{ Params: { ID: string; fieldID: string }; Body: { assetTypeCustomFieldData: { required: Flag } } }>(
    '/assetTypes/:ID/customFields/:fieldID/',
    {
      schema: {
        body: objectSchema<{ assetTypeCustomFieldData: { required: Flag } }>({
          assetTypeCustomFieldData: objectSchema({ required: scalarSchema }),
        }),
      },
    },
    (request): Answer => {
      const { ID, quorlID, fields } = types.open(request, request.params.ID)
      const field = db.get<{ ID: number }>(
        "SELECT ID FROM customFields WHERE ID = ? AND quorlID = ? AND module = 'asset'",
        Number(request.params.fieldID) || 0,
        quorlID,
      )
      if (!field) throw new HttpError(404, 'This no longer exists.')
      const isRequired = hasValue(request.body.assetTypeCustomFieldData.required)
      const typeFields = JSON.parse(fields) as TypeFields
      typeFields.required = { ...typeFields.required, [field.ID]: isRequired }
      return types.change(quorlID, () => db.update('treeNodes', ID, { fields: JSON.stringify(typeFields) }))
    },
  )
}
