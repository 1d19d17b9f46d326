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

const type = { enum: ['brisq', 'nfc'] }
const code = stringSchema(200, 1)
const objType = { enum: ['roomLocation', 'article', 'asset'] }

/** Routes for the tags on doors and machines: what they lead to, and who may place them. */
export function tags(app: FastifyInstance) {
  const { db } = app

  /** Whether the user may place tags in this hotel, or in any. */
  function canPlaceTags(request: FastifyRequest, quorlID?: number): boolean {
    const session = sessionOf(request)
    const { open } = visibleQuorls(db, session)
    return open.some(ID => (quorlID === undefined || ID === quorlID) && hasRight(db, session.userID, ID, 'tag', 'edit'))
  }

  /** Returns the articles or assets to which a tag leads, if the user may see them. */
  function visibleObjects(request: FastifyRequest, tagID: number, kind: 'article' | 'asset'): NamedObject[] {
    const { find } = entryReader(db, sessionOf(request))
    return objectsOf(db, tagID, kind).flatMap(ID => {
      const entry = find({ kind, ID, dayID: 0 })
      return entry ? [{ ID, name: entry.title }] : []
    })
  }

  function tagRecord(request: FastifyRequest, tag: Omit<TagRow, 'ID'> & { ID?: number }): SmartTag {
    const session = sessionOf(request)
    const { ID = 0, quorlID, typeName, code } = tag
    const record = {
      success: true,
      ID,
      quorlID: quorlID ?? 0,
      typeName,
      code,
      articleCount: 0,
      articles: [],
      assets: [],
    }
    if (!quorlID) {
      return { ...record, isInitiated: false, currentUserRights: { read: true, edit: canPlaceTags(request) } }
    }
    requireQuorl(request, quorlID)
    const articles = visibleObjects(request, ID, 'article')
    const assets = visibleObjects(request, ID, 'asset')
    const edit = canPlaceTags(request, quorlID)
    const ownLocationID = objectsOf(db, ID, 'roomLocation')[0]
    const locationID = ownLocationID ?? locationOfMachine(db, ID)
    // External users may not see the machine, but find their work at its location.
    const hidesMachine = !edit && !assets.length
    const visibleLocationID = hidesMachine ? locationID : ownLocationID
    const location = visibleLocationID && placeRecord(db, session, quorlID, visibleLocationID)
    return {
      ...record,
      isInitiated: true,
      currentUserRights: { read: true, edit },
      ...(locationID && { locationID }),
      ...(location && { location }),
      articleCount: articles.length,
      articles,
      assets: assets.sort((a, b) => a.name.localeCompare(b.name)),
    }
  }

  app.post(
    '/mobileTags/get',
    { schema: { body: objectSchema<{ type?: TagType; code?: string; ID?: Id }>({}, { type, code, ID: idSchema }) } },
    (request): SmartTag => {
      const { type = 'brisq', code = '', ID } = request.body
      const tag = ID ? findTag(db, Number(ID)) : findTagByCode(db, type, code)
      if (!tag && ID) throw new HttpError(404, 'There is no such tag')
      return tagRecord(request, tag ?? { quorlID: null, typeName: type, code })
    },
  )

  app.post(
    '/mobileTags/setQuorlID',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; tagID?: Id; tagCode: string; tagType: TagType }>(
          { quorlID: idSchema, tagCode: code, tagType: type },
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

  /** Returns the tag, or throws if the user may not place tags in its hotel. */
  function requireTag(request: FastifyRequest, ID: Id): TagRow & { quorlID: number } {
    const tag = findTag(db, Number(ID))
    if (!tag?.quorlID) throw new HttpError(404, 'There is no such tag')
    return { ...tag, quorlID: requireRight(request, tag.quorlID, 'tag', 'edit') }
  }

  /**
   * Throws if the user may not see the location, article or asset that a tag leads to, or if it belongs to another
   * hotel.
   */
  function requireObject(request: FastifyRequest, { quorlID }: { quorlID: number }, type: TaggedType, ID: number) {
    const isThere =
      type === 'roomLocation'
        ? db.get("SELECT 1 FROM treeNodes WHERE ID = ? AND quorlID = ? AND tree = 'locations'", ID, quorlID)
        : type === 'article' || db.get('SELECT 1 FROM assets WHERE ID = ? AND quorlID = ?', ID, quorlID)
          ? entryReader(db, sessionOf(request)).find({ kind: type, ID, dayID: 0 })
          : undefined
    if (!isThere) throw new HttpError(404, 'This no longer exists.')
  }

  app.post(
    '/mobileTags/addMetaObject',
    {
      schema: {
        body: objectSchema<{ tagID: Id; objType: TaggedType; objID: Id }>({
          tagID: idSchema,
          objType,
          objID: idSchema,
        }),
      },
    },
    (request): Answer => {
      const { objType, objID } = request.body
      const tag = requireTag(request, request.body.tagID)
      requireObject(request, tag, objType, Number(objID))
      db.transaction(() => {
        // Remove the tag from its previous location, since it can only be in one.
        if (objType === 'roomLocation')
          db.run('DELETE FROM tagObjects WHERE tagID = ? AND objType = ?', tag.ID, objType)
        bindTag(db, tag.ID, objType, Number(objID))
      })
      return { success: true }
    },
  )

  app.post(
    '/mobileTags/deleteMetaObject',
    {
      schema: {
        body: objectSchema<{ tagID: Id; objType: TaggedType; objID: Id }>({
          tagID: idSchema,
          objType,
          objID: idSchema,
        }),
      },
    },
    (request): Answer => {
      const { objType, objID } = request.body
      const { ID } = requireTag(request, request.body.tagID)
      db.run('DELETE FROM tagObjects WHERE tagID = ? AND objType = ? AND objID = ?', ID, objType, Number(objID))
      return { success: true }
    },
  )

  app.post(
    '/mobileTags/resetTag',
    { schema: { body: objectSchema<{ tagID: Id }>({ tagID: idSchema }) } },
    (request): Answer => {
      db.run('DELETE FROM smartTags WHERE ID = ?', requireTag(request, request.body.tagID).ID)
      return { success: true }
    },
  )

  app.post('/mobileTags/createEmpty', (request): SmartTag => {
    if (!canPlaceTags(request)) throw new HttpError(403, 'You are not allowed to do this.')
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
