import { hasValue, type Answer, type Flag, type Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Refusal } from '../../core/refusal.ts'
import { requireRight } from '../../core/rights.ts'
import { id, idOrNothing, record, single, text } from '../../core/schemas.ts'
import { unixNow } from '../../core/time.ts'
import { addNode, nodesBelow, treeChanged } from '../../core/trees.ts'
import { findType, type TypeFields, type TypeNode } from './typeFields.ts'

interface TypeRequest {
  name: string
  typeID?: Id
  dataTypeID?: Id | null
  parentID?: Id | null
  inheritCustomFields?: Flag
}

/** The type, if this person may change those of its quorl. */
function editedType(request: FastifyRequest, ID: unknown): TypeNode {
  const type = findType(request.server.db, Number(ID) || 0)
  if (!type) throw new Refusal(404, 'This type does not exist any more')
  requireRight(request, type.quorlID, 'asset', 'administrate')
  return type
}

/** How managers arrange the types of assets. */
export function assetTypeEditor(app: FastifyInstance) {
  const { db } = app

  /** What a type says of the fields of its assets; no data type leaves that to the types above. */
  function fieldsOf(quorlID: number, { dataTypeID, inheritCustomFields }: TypeRequest, former: string): string {
    const dataType = db.get<{ ID: number; name: string }>(
      "SELECT ID, name FROM dataTypes WHERE ID = ? AND quorlID = ? AND module = 'asset'",
      Number(dataTypeID) || 0,
      quorlID,
    )
    if (Number(dataTypeID) && !dataType) throw new Refusal(400, 'Somebody else has deleted this data type')
    const fields: TypeFields = {
      ...JSON.parse(former),
      dataTypeID: dataType?.ID,
      dataTypeName: dataType?.name,
      inheritCustomFields: hasValue(inheritCustomFields),
    }
    return JSON.stringify(fields)
  }

  function save(request: FastifyRequest, type: TypeRequest): Answer {
    const name = type.name.replace(/\s+/g, ' ').trim()
    if (!name) throw new Refusal(400, 'Please enter name')
    const node = type.typeID ? editedType(request, type.typeID) : undefined
    const parent =
      node?.parentID === null ? undefined : editedType(request, Number(type.parentID) || (node?.parentID ?? 0))
    const { quorlID } = (node ?? parent)!
    if (parent && parent.quorlID !== quorlID) throw new Refusal(400, 'A type can not move to another quorl.')
    if (node && parent && nodesBelow(db, node.ID).includes(parent.ID)) {
      throw new Refusal(400, 'A list can not be child of itself')
    }
    const parentID = parent?.ID ?? null
    const fields = fieldsOf(quorlID, type, node?.fields ?? '{}')
    db.transaction(() => {
      if (node) db.update('treeNodes', node.ID, { name, parentID, fields })
      else
        addNode(db, { tree: 'assetTypes', quorlID, parentID, name, fields: JSON.parse(fields), createTime: unixNow() })
      treeChanged(app, 'assetTypes', [quorlID])
    })
    return { success: true }
  }

  const more = { dataTypeID: idOrNothing, parentID: idOrNothing, inheritCustomFields: single }
  app.post<{ Body: TypeRequest }>(
    '/assetManagement/saveType',
    { schema: { body: record({ name: text(250) }, { typeID: idOrNothing, ...more }) } },
    request => save(request, request.body),
  )

  app.post<{ Body: { typeID: Id; dataTypeID?: Id | null } }>(
    '/assetManagement/saveParentAssetType',
    { schema: { body: record({ typeID: id }, { dataTypeID: idOrNothing }) } },
    request => save(request, { ...request.body, name: editedType(request, request.body.typeID).name }),
  )

  app.post<{ Body: { assetTypeID: Id; recursive?: Flag } }>(
    '/assetManagement/deleteType',
    { schema: { body: record({ assetTypeID: id }, { recursive: single }) } },
    (request): Answer => {
      const node = editedType(request, request.body.assetTypeID)
      const { parentID, quorlID } = node
      if (parentID === null) throw new Refusal(400, 'The first type of a quorl can not be deleted.')
      db.transaction(() => {
        const isWhole = hasValue(request.body.recursive)
        const gone = JSON.stringify(isWhole ? nodesBelow(db, node.ID) : [node.ID])
        // An asset of the top type still asks for a better one when it is changed.
        db.run(
          'UPDATE assets SET assetTypeID = ? WHERE assetTypeID IN (SELECT value FROM json_each(?))',
          parentID,
          gone,
        )
        if (!isWhole) db.run('UPDATE treeNodes SET parentID = ? WHERE parentID = ?', parentID, node.ID)
        db.run('DELETE FROM treeNodes WHERE ID = ?', node.ID)
        treeChanged(app, 'assetTypes', [quorlID])
      })
      return { success: true }
    },
  )

  app.patch<{ Params: { ID: string; fieldID: string }; Body: { assetTypeCustomFieldData: { required: Flag } } }>(
    '/assetTypes/:ID/customFields/:fieldID/',
    { schema: { body: record({ assetTypeCustomFieldData: record({ required: single }) }) } },
    (request): Answer => {
      const { ID, quorlID, fields } = editedType(request, request.params.ID)
      const field = db.get<{ ID: number }>(
        "SELECT ID FROM customFields WHERE ID = ? AND quorlID = ? AND module = 'asset'",
        Number(request.params.fieldID) || 0,
        quorlID,
      )
      if (!field) throw new Refusal(404, 'Somebody else has deleted this')
      const said = JSON.parse(fields) as TypeFields
      const required = { ...said.required, [field.ID]: hasValue(request.body.assetTypeCustomFieldData.required) }
      db.update('treeNodes', ID, { fields: JSON.stringify({ ...said, required }) })
      treeChanged(app, 'assetTypes', [quorlID])
      return { success: true }
    },
  )
}
