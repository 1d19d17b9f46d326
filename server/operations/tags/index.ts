import type { Answer, Id } from '../../../api/common.ts'
import type { NamedObject, SmartTag, TaggedType, TagType } from '../../../api/operations/tags.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from '../../core/house/directory.ts'
import { hasRight, requireRight } from '../../core/house/rights.ts'
import { requireQuorl, sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, record, text } from '../../core/requests/schemas.ts'
import { entryReader } from '../../entries/openEntry.ts'
import { placeRecord } from './place.ts'
import { addTag, bindTag, findTag, findTagByCode, objectsOf, placeOfMachine, type TagRow } from './store.ts'

const type = { enum: ['brisq', 'nfc'] }
const code = text(200, 1)
const objType = { enum: ['roomLocation', 'article', 'asset'] }

/** Tags at doors and machines: what they lead to, and who hangs them up. */
export function tags(app: FastifyInstance) {
  const { db } = app

  /** Whether she hangs up tags in this quorl, or in any. */
  function mayTag(request: FastifyRequest, quorlID?: number): boolean {
    const session = sessionOf(request)
    const { open } = visibleQuorls(db, session)
    return open.some(ID => (quorlID === undefined || ID === quorlID) && hasRight(db, session.userID, ID, 'tag', 'edit'))
  }

  /** What hangs at a tag, as far as she may see it. */
  function named(request: FastifyRequest, tagID: number, kind: 'article' | 'asset'): NamedObject[] {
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
      return { ...record, isInitiated: false, currentUserRights: { read: true, edit: mayTag(request) } }
    }
    requireQuorl(request, quorlID)
    const articles = named(request, ID, 'article')
    const assets = named(request, ID, 'asset')
    const edit = mayTag(request, quorlID)
    const own = objectsOf(db, ID, 'roomLocation')[0]
    const locationID = own ?? placeOfMachine(db, ID)
    // Whoever comes from outside may not read about the machine, and finds what she has to do at it.
    const isShut = !edit && !assets.length
    const place = isShut ? locationID : own
    const location = place && placeRecord(db, session, quorlID, place)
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
    { schema: { body: record<{ type?: TagType; code?: string; ID?: Id }>({}, { type, code, ID: id }) } },
    (request): SmartTag => {
      const { type = 'brisq', code = '', ID } = request.body
      const tag = ID ? findTag(db, Number(ID)) : findTagByCode(db, type, code)
      if (!tag && ID) throw new Refusal(404, 'There is no such tag')
      return tagRecord(request, tag ?? { quorlID: null, typeName: type, code })
    },
  )

  app.post(
    '/mobileTags/setQuorlID',
    {
      schema: {
        body: record<{ quorlID: Id; tagID?: Id; tagCode: string; tagType: TagType }>(
          { quorlID: id, tagCode: code, tagType: type },
          { tagID: idOrNothing },
        ),
      },
    },
    (request): SmartTag => {
      const { tagCode, tagType } = request.body
      const quorlID = requireRight(request, request.body.quorlID, 'tag', 'edit')
      const tag = findTagByCode(db, tagType, tagCode) ?? addTag(db, quorlID, tagType, tagCode)
      if (tag.quorlID && tag.quorlID !== quorlID) throw new Refusal(409, 'This tag belongs to another hotel')
      db.update('smartTags', tag.ID, { quorlID })
      return tagRecord(request, { ...tag, quorlID })
    },
  )

  /** A tag of a quorl in which this person hangs them up. */
  function openTag(request: FastifyRequest, ID: Id): TagRow & { quorlID: number } {
    const tag = findTag(db, Number(ID))
    if (!tag?.quorlID) throw new Refusal(404, 'There is no such tag')
    return { ...tag, quorlID: requireRight(request, tag.quorlID, 'tag', 'edit') }
  }

  /** Nobody binds what she may not see, nor what another hotel has. */
  function requireObject(request: FastifyRequest, { quorlID }: { quorlID: number }, type: TaggedType, ID: number) {
    const isThere =
      type === 'roomLocation'
        ? db.get("SELECT 1 FROM treeNodes WHERE ID = ? AND quorlID = ? AND tree = 'locations'", ID, quorlID)
        : type === 'article' || db.get('SELECT 1 FROM assets WHERE ID = ? AND quorlID = ?', ID, quorlID)
          ? entryReader(db, sessionOf(request)).find({ kind: type, ID, dayID: 0 })
          : undefined
    if (!isThere) throw new Refusal(404, 'This no longer exists.')
  }

  app.post(
    '/mobileTags/addMetaObject',
    { schema: { body: record<{ tagID: Id; objType: TaggedType; objID: Id }>({ tagID: id, objType, objID: id }) } },
    (request): Answer => {
      const { objType, objID } = request.body
      const tag = openTag(request, request.body.tagID)
      requireObject(request, tag, objType, Number(objID))
      db.transaction(() => {
        // It hangs in one place.
        if (objType === 'roomLocation')
          db.run('DELETE FROM tagObjects WHERE tagID = ? AND objType = ?', tag.ID, objType)
        bindTag(db, tag.ID, objType, Number(objID))
      })
      return { success: true }
    },
  )

  app.post(
    '/mobileTags/deleteMetaObject',
    { schema: { body: record<{ tagID: Id; objType: TaggedType; objID: Id }>({ tagID: id, objType, objID: id }) } },
    (request): Answer => {
      const { objType, objID } = request.body
      const { ID } = openTag(request, request.body.tagID)
      db.run('DELETE FROM tagObjects WHERE tagID = ? AND objType = ? AND objID = ?', ID, objType, Number(objID))
      return { success: true }
    },
  )

  app.post('/mobileTags/resetTag', { schema: { body: record<{ tagID: Id }>({ tagID: id }) } }, (request): Answer => {
    db.run('DELETE FROM smartTags WHERE ID = ?', openTag(request, request.body.tagID).ID)
    return { success: true }
  })

  app.post('/mobileTags/createEmpty', (request): SmartTag => {
    if (!mayTag(request)) throw new Refusal(403, 'You are not allowed to do this.')
    return tagRecord(request, addTag(db, null))
  })

  app.post(
    '/mobileTags/createTags',
    { schema: { body: record<{ quorlID: Id }>({ quorlID: id }) } },
    (request): Answer & { tags: Record<string, Pick<TagRow, 'typeName' | 'code'>[]> } => {
      const quorlID = requireRight(request, request.body.quorlID, 'tag', 'edit')
      const { typeName, code } = addTag(db, quorlID)
      return { success: true, tags: { [quorlID]: [{ typeName, code }] } }
    },
  )
}
