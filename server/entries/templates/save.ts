import { templateKinds, type EditTemplateRequest, type TemplateRights } from '../../../api/entries/templates.ts'
import type { TemplateKind } from '../../../api/org/trees.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { invalidateClientCacheOf } from '../../core/org/directory.ts'
import { isAdmin, requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Entry } from '../entry.ts'
import type { ContentKind } from '../entryKind.ts'
import { findKind } from '../entryKinds.ts'
import { requireEntry } from '../requireEntry.ts'
import { findTemplate, searchedWords, type TemplateRow } from './records.ts'

const maxOptionsLength = 200_000

export function contentOf(kind: string): ContentKind {
  const content = findKind(kind)?.content
  if (!content) throw new HttpError(400, 'This no longer exists.')
  return content
}

/** Returns the kind of the hidden entries for this type of template. */
const kindOf = (type: TemplateKind) => (templateKinds[type].area === 'task' ? 'task' : type)

/** Returns the hidden entry that holds the content of a template, or throws if the user may not change it. */
function requireContent(request: FastifyRequest, kind: string, itemID: number): Entry {
  const content = contentOf(kind)
  const entry = requireEntry(request, { kind, ID: itemID, dayID: 0 })
  // The content of a template must be a hidden entry, since it is deleted with the template.
  if (!content.isHidden(request.server.db, itemID)) throw new HttpError(400, 'This no longer exists.')
  if (!entry.rights(sessionOf(request).userID).edit) throw new HttpError(403, 'You don’t have permission to do this.')
  return entry
}

/** Returns the template to overwrite. If a form is sent again after a lost response, that is the one it has created. */
function previousTemplate(
  db: Database,
  userID: number,
  requestedID: number,
  { kind, ID: entryID }: Entry,
): TemplateRow | undefined {
  const owner = db.get<{ ID: number }>('SELECT ID FROM templates WHERE kind = ? AND entryID = ?', kind, entryID)
  const belongsToAnother = requestedID && owner && owner.ID !== requestedID
  if (belongsToAnother) throw new HttpError(400, 'This no longer exists.')
  const templateID = requestedID || owner?.ID
  if (!templateID) return undefined
  const previous = findTemplate(db, userID, templateID)
  if (!previous) throw new HttpError(404, 'This no longer exists.')
  if (!previous.mayEdit) throw new HttpError(403, 'You don’t have permission to do this.')
  return previous
}

/**
 * Returns the ID of the template's category, or null if the hotel has no such category. Some categories are only for
 * administrators.
 */
function categoryFor(
  request: FastifyRequest,
  { categoryID, isDraft }: EditTemplateRequest,
  { type, quorlID }: Pick<TemplateRow, 'type' | 'quorlID'>,
  previous?: TemplateRow,
): number | null {
  const { db } = request.server
  const node = db.get<{ ID: number; onlyAdmins: 0 | 1 }>(
    `SELECT ID, coalesce(fields ->> 'onlyAdmins', 0) AS onlyAdmins FROM treeNodes
     WHERE ID = ? AND quorlID = ? AND tree = ?`,
    Number(categoryID),
    quorlID,
    `template ${type}`,
  )
  if (!node) return null
  // Nobody else sees a draft, and a template may stay where it is.
  const needsAdmin = node.onlyAdmins && !isDraft && previous?.categoryID !== node.ID
  if (needsAdmin && !isAdmin(db, sessionOf(request).userID, quorlID)) {
    throw new HttpError(403, 'You don’t have permission to write in this category.')
  }
  return node.ID
}

function writeRights(
  db: Database,
  templateID: number,
  quorlID: number,
  key: 'userID' | 'groupID',
  rights: TemplateRights,
) {
  // Ignore users and groups of other hotels, since their names would be revealed.
  const idsInHotelSql =
    key === 'userID' ? 'SELECT userID FROM memberships WHERE quorlID = ?2' : 'SELECT ID FROM groups WHERE quorlID = ?2'
  db.run(
    `INSERT INTO templateRights (templateID, ${key}, action)
     SELECT ?1, CAST(key AS INTEGER), value FROM json_each(?3) WHERE CAST(key AS INTEGER) IN (${idsInHotelSql})`,
    templateID,
    quorlID,
    JSON.stringify(rights),
  )
}

/** Turns a hidden entry into a template or draft, or overwrites an existing one. Returns the ID of the template. */
export function saveTemplate(request: FastifyRequest<{ Body: EditTemplateRequest }>, type: TemplateKind): number {
  const { body } = request
  const { db } = request.server
  const { userID } = sessionOf(request)
  const isDraft = !!body.isDraft
  const options = JSON.stringify(body.options ?? {})
  if (options.length > maxOptionsLength) throw new HttpError(413, 'The text is too long.')
  const content = requireContent(request, kindOf(type), Number(body.itemID))
  const { quorlID } = content
  if (quorlID !== Number(body.quorlID)) throw new HttpError(400, 'This can’t be moved to another hotel.')
  const previous = previousTemplate(db, userID, Number(body.templateID) || 0, content)
  if (isDraft && previous && !previous.isDraft) throw new HttpError(400, 'Others may already be using this template')
  const wasUsableHere = previous && !previous.isDraft && previous.quorlID === quorlID
  if (!isDraft && !wasUsableHere) requireRight(request, quorlID, templateKinds[type].rights, 'write')

  const row = {
    type,
    itemType: body.itemType,
    kind: content.kind,
    entryID: content.ID,
    quorlID,
    isDraft: isDraft ? 1 : 0,
    title: body.title.trim(),
    description: body.description.trim(),
    words: searchedWords(body),
    categoryID: categoryFor(request, body, { type, quorlID }, previous),
    base: isDraft ? null : (body.base ?? null),
    options,
  }
  return db.transaction(() => {
    let ID: number
    if (previous) {
      ID = previous.ID
      db.update('templates', ID, row)
      const hasNewContent = previous.kind !== content.kind || previous.entryID !== content.ID
      if (hasNewContent) contentOf(previous.kind).remove(db, previous.entryID)
    } else {
      ID = db.insert('templates', { ...row, createrID: userID, createTime: unixNow() })
      // The user's other devices show the number of drafts, so make them reload it.
      if (isDraft) invalidateClientCacheOf(db, ['drafts'], userID)
    }

    db.run('DELETE FROM templateRights WHERE templateID = ?', ID)
    if (isDraft) return ID
    const userRights: TemplateRights = { ...body.userRights }
    // Users who restrict a template keep their own access.
    if (row.base === 'named' && previous) userRights[userID] = 'edit'
    writeRights(db, ID, quorlID, 'userID', userRights)
    writeRights(db, ID, quorlID, 'groupID', body.groupRights ?? {})
    return ID
  })
}
