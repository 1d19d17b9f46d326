import { templateKinds, type EditTemplateRequest, type TemplateRights } from '../../../api/entries/templates.ts'
import type { TemplateKind } from '../../../api/house/trees.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { nameStaleFor } from '../../core/house/directory.ts'
import { isAdmin, requireRight } from '../../core/house/rights.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Entry } from '../entry.ts'
import type { ContentKind } from '../entryKind.ts'
import { findKind } from '../entryKinds.ts'
import { openEntry } from '../openEntry.ts'
import { findTemplate, searchedWords, type TemplateRow } from './records.ts'

const longestOptions = 200_000

export function contentOf(kind: string): ContentKind {
  const content = findKind(kind)?.content
  if (!content) throw new Refusal(400, 'This no longer exists.')
  return content
}

/** The word by which the hidden entries of a type are known. */
const kindOf = (type: TemplateKind) => (templateKinds[type].area === 'task' ? 'task' : type)

/** The hidden entry that holds the content, if this person may change it. */
function openContent(request: FastifyRequest, kind: string, itemID: number): Entry {
  const content = contentOf(kind)
  const entry = openEntry(request, { kind, ID: itemID, dayID: 0 })
  // Deleting the template deletes it.
  if (!content.isHidden(request.server.db, itemID)) throw new Refusal(400, 'This no longer exists.')
  if (!entry.rights(sessionOf(request).userID).edit) throw new Refusal(403, 'You are not allowed to do this.')
  return entry
}

/** The record to write over. A form that is sent again after a lost answer means the one that it has made. */
function formerOf(db: Database, userID: number, templateID: number, { kind, ID }: Entry): TemplateRow | undefined {
  const ofContent = db.get<{ ID: number }>('SELECT ID FROM templates WHERE kind = ? AND entryID = ?', kind, ID)?.ID
  if (templateID && ofContent && templateID !== ofContent) throw new Refusal(400, 'This no longer exists.')
  const known = templateID || ofContent
  const former = known ? findTemplate(db, userID, known) : undefined
  if (known && !former) throw new Refusal(404, 'This no longer exists.')
  if (former && !former.mayEdit) throw new Refusal(403, 'You are not allowed to do this.')
  return former
}

/** A category of the quorl's own tree. Some are filled by administrators alone. */
function categoryFor(
  request: FastifyRequest,
  { categoryID, isDraft }: EditTemplateRequest,
  { type, quorlID }: Pick<TemplateRow, 'type' | 'quorlID'>,
  former?: TemplateRow,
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
  const isClosed = node.onlyAdmins && !isDraft && former?.categoryID !== node.ID
  if (isClosed && !isAdmin(db, sessionOf(request).userID, quorlID)) {
    throw new Refusal(403, 'You may not write in this category.')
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
  // A number from elsewhere would tell a name.
  const here =
    key === 'userID' ? 'SELECT userID FROM memberships WHERE quorlID = ?2' : 'SELECT ID FROM groups WHERE quorlID = ?2'
  db.run(
    `INSERT INTO templateRights (templateID, ${key}, action)
     SELECT ?1, CAST(key AS INTEGER), value FROM json_each(?3) WHERE CAST(key AS INTEGER) IN (${here})`,
    templateID,
    quorlID,
    JSON.stringify(rights),
  )
}

/** Makes a template or draft of a hidden entry, or writes over one. Gives its id. */
export function saveTemplate(request: FastifyRequest<{ Body: EditTemplateRequest }>, type: TemplateKind): number {
  const { body } = request
  const { db } = request.server
  const { userID } = sessionOf(request)
  const isDraft = !!body.isDraft
  const options = JSON.stringify(body.options ?? {})
  if (options.length > longestOptions) throw new Refusal(413, 'The text is too long.')
  const content = openContent(request, kindOf(type), Number(body.itemID))
  const { quorlID } = content
  if (quorlID !== Number(body.quorlID)) throw new Refusal(400, 'This can’t move to another hotel.')
  const former = formerOf(db, userID, Number(body.templateID) || 0, content)
  if (isDraft && former && !former.isDraft) throw new Refusal(400, 'Others may use this template already')
  const isPublished = !isDraft && (!former || former.isDraft || former.quorlID !== quorlID)
  if (isPublished) requireRight(request, quorlID, templateKinds[type].rights, 'write')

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
    categoryID: categoryFor(request, body, { type, quorlID }, former),
    base: isDraft ? null : (body.base ?? null),
    options,
  }
  return db.transaction(() => {
    const ID = former?.ID ?? db.insert('templates', { ...row, createrID: userID, createTime: unixNow() })
    if (former) {
      db.update('templates', ID, row)
      if (former.kind !== content.kind || former.entryID !== content.ID)
        contentOf(former.kind).remove(db, former.entryID)
    }
    // Her other devices say how many there are.
    if (isDraft && !former) nameStaleFor(db, ['drafts'], userID)
    db.run('DELETE FROM templateRights WHERE templateID = ?', ID)
    if (!isDraft) {
      // Whoever keeps others out doesn't lock herself out.
      const own = row.base === 'named' && former ? { [userID]: 'edit' as const } : {}
      writeRights(db, ID, quorlID, 'userID', { ...body.userRights, ...own })
      writeRights(db, ID, quorlID, 'groupID', body.groupRights ?? {})
    }
    return ID
  })
}
