import type { Answer, Id } from '../../../api/common.ts'
import type { NamedObject, SmartTag, TaggedType, TagType } from '../../../api/operations/tags.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from '../../core/org/directory.ts'
import { hasRight, requireRight } from '../../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { entryReader } from '../../entries/requireEntry.ts'
import { placeRecord } from './place.ts'
import { addTag, bindTag, findTag, findTagByCode, objectsOf, locationOfMachine, type TagRow } from './store.ts'

/** Whether the user may place tags in this hotel, or in any if no hotel is given. */
function canPlaceTags(request: FastifyRequest, quorlID?: number): boolean {
  const { db } = request.server
  const session = sessionOf(request)
  const { accessibleIDs } = visibleQuorls(db, session)
  const quorlIDs = quorlID === undefined ? accessibleIDs : accessibleIDs.filter(ID => ID === quorlID)
  return quorlIDs.some(ID => hasRight(db, session.userID, ID, 'tag', 'edit'))
}

/** Returns the articles or assets to which a tag leads, if the user may see them. */
function visibleObjects(request: FastifyRequest, tagID: number, kind: 'article' | 'asset'): NamedObject[] {
  const { db } = request.server
  const { findReadable } = entryReader(db, sessionOf(request))
  const objects: NamedObject[] = []
  for (const ID of objectsOf(db, tagID, kind)) {
    const entry = findReadable({ kind, ID, dayID: 0 })
    if (entry) objects.push({ ID, name: entry.title })
  }
  return objects
}

/** Returns a tag that doesn't belong to a hotel yet. It has no ID if it isn't stored. */
const newTagRecord = (request: FastifyRequest, { ID = 0, typeName, code }: Omit<TagRow, 'ID'> & { ID?: number }) => ({
  success: true,
  ID,
  quorlID: 0,
  typeName,
  code,
  articleCount: 0,
  articles: [],
  assets: [],
  isInitiated: false,
  currentUserRights: { read: true, edit: canPlaceTags(request) },
})

/** Returns a tag with everything that it leads to, as far as the user may see it. */
function tagRecord(request: FastifyRequest, tag: TagRow): SmartTag {
  const { db } = request.server
  const { ID, quorlID, typeName, code } = tag
  if (!quorlID) return newTagRecord(request, tag)
  requireQuorl(request, quorlID)
  const articles = visibleObjects(request, ID, 'article')
  const assets = visibleObjects(request, ID, 'asset')
  const edit = canPlaceTags(request, quorlID)

  const ownLocationID = objectsOf(db, ID, 'roomLocation')[0]
  const locationID = ownLocationID ?? locationOfMachine(db, ID)
  // External users may not see the machine, but find their work at its location.
  const hidesMachine = !edit && !assets.length
  const visibleLocationID = hidesMachine ? locationID : ownLocationID
  return {
    success: true,
    ID,
    quorlID,
    typeName,
    code,
    isInitiated: true,
    currentUserRights: { read: true, edit },
    locationID: locationID || undefined,
    location: visibleLocationID ? placeRecord(db, sessionOf(request), quorlID, visibleLocationID) : undefined,
    articleCount: articles.length,
    articles,
    assets: assets.sort((a, b) => a.name.localeCompare(b.name)),
  }
}

/** Returns the tag, or throws if the user may not place tags in its hotel. */
function requireTag(request: FastifyRequest, ID: Id): TagRow & { quorlID: number } {
  const tag = findTag(request.server.db, Number(ID))
  if (!tag?.quorlID) throw new HttpError(404, 'This tag doesn’t exist')
  return { ...tag, quorlID: requireRight(request, tag.quorlID, 'tag', 'edit') }
}

/** Whether a tag of this hotel may lead to a location, an article or an asset. The user has to see articles and assets. */
function canLeadTo(request: FastifyRequest, quorlID: number, type: TaggedType, ID: number): boolean {
  const { db } = request.server
  if (type === 'roomLocation') {
    const location = db.get("SELECT 1 FROM treeNodes WHERE ID = ? AND quorlID = ? AND tree = 'locations'", ID, quorlID)
    return location !== undefined
  }
  // Unlike an article, an asset has to belong to the same hotel.
  if (type === 'asset' && !db.get('SELECT 1 FROM assets WHERE ID = ? AND quorlID = ?', ID, quorlID)) return false
  return entryReader(db, sessionOf(request)).findReadable({ kind: type, ID, dayID: 0 }) !== undefined
}

interface ObjectRequest {
  tagID: Id
  objType: TaggedType
  objID: Id
}

/** Links a tag to a location, an article or an asset. */
function addObject(request: FastifyRequest<{ Body: ObjectRequest }>): Answer {
  const { db } = request.server
  const { tagID, objType, objID } = request.body
  const tag = requireTag(request, tagID)
  if (!canLeadTo(request, tag.quorlID, objType, Number(objID))) throw new HttpError(404, 'This no longer exists.')
  db.transaction(() => {
    // Remove the tag from its previous location, since it can only be in one.
    if (objType === 'roomLocation') db.run('DELETE FROM tagObjects WHERE tagID = ? AND objType = ?', tag.ID, objType)
    bindTag(db, tag.ID, objType, Number(objID))
  })
  return { success: true }
}

function removeObject(request: FastifyRequest<{ Body: ObjectRequest }>): Answer {
  const { tagID, objType, objID } = request.body
  const tag = requireTag(request, tagID)
  request.server.db.run(
    'DELETE FROM tagObjects WHERE tagID = ? AND objType = ? AND objID = ?',
    tag.ID,
    objType,
    Number(objID),
  )
  return { success: true }
}

const typeSchema = { enum: ['brisq', 'nfc'] }
const codeSchema = stringSchema(200, 1)
const objectRequestSchema = objectSchema<ObjectRequest>({
  tagID: idSchema,
  objType: { enum: ['roomLocation', 'article', 'asset'] },
  objID: idSchema,
})

/** Routes for the tags on doors and machines: what they lead to, and who may place them. */
export function tags(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/mobileTags/get',
    {
      schema: {
        body: objectSchema<{ type?: TagType; code?: string; ID?: Id }>(
          {},
          { type: typeSchema, code: codeSchema, ID: idSchema },
        ),
      },
    },
    (request): SmartTag => {
      const { type = 'brisq', code = '', ID } = request.body
      const tag = ID ? findTag(db, Number(ID)) : findTagByCode(db, type, code)
      if (tag) return tagRecord(request, tag)
      if (ID) throw new HttpError(404, 'This tag doesn’t exist')
      // An unknown tag is stored when a user places it.
      return newTagRecord(request, { quorlID: null, typeName: type, code })
    },
  )

  app.post(
    '/mobileTags/setQuorlID',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; tagID?: Id; tagCode: string; tagType: TagType }>(
          { quorlID: idSchema, tagCode: codeSchema, tagType: typeSchema },
          { tagID: optionalIdSchema },
        ),
      },
    },
    (request): SmartTag => {
      const { tagCode, tagType } = request.body
      const quorlID = requireRight(request, request.body.quorlID, 'tag', 'edit')
      const tag = findTagByCode(db, tagType, tagCode) ?? addTag(db, quorlID, tagType, tagCode)
      if (tag.quorlID && tag.quorlID !== quorlID) throw new HttpError(409, 'This tag belongs to another hotel')
      db.update('smartTags', tag.ID, { quorlID })
      return tagRecord(request, { ...tag, quorlID })
    },
  )

  app.post('/mobileTags/addMetaObject', { schema: { body: objectRequestSchema } }, addObject)
  app.post('/mobileTags/deleteMetaObject', { schema: { body: objectRequestSchema } }, removeObject)

  app.post(
    '/mobileTags/resetTag',
    { schema: { body: objectSchema<{ tagID: Id }>({ tagID: idSchema }) } },
    (request): Answer => {
      const tag = requireTag(request, request.body.tagID)
      db.run('DELETE FROM smartTags WHERE ID = ?', tag.ID)
      return { success: true }
    },
  )

  app.post('/mobileTags/createEmpty', (request): SmartTag => {
    if (!canPlaceTags(request)) throw new HttpError(403, 'You don’t have permission to do this.')
    return tagRecord(request, addTag(db, null))
  })

  app.post(
    '/mobileTags/createTags',
    { schema: { body: objectSchema<{ quorlID: Id }>({ quorlID: idSchema }) } },
    (request): Answer & { tags: Record<string, Pick<TagRow, 'typeName' | 'code'>[]> } => {
      const quorlID = requireRight(request, request.body.quorlID, 'tag', 'edit')
      const { typeName, code } = addTag(db, quorlID)
      return { success: true, tags: { [quorlID]: [{ typeName, code }] } }
    },
  )
}
