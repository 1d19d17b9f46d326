import { hasValue, type Id } from '../../api/common.ts'
import { areaInfo } from '../../api/org/entryTypes.ts'
import { postRules, postFormatOf, type SavePostAnswer, type SavePostRequest } from '../../api/posts/posts.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { timezoneOf } from '../core/org/people.ts'
import { insertForRecipients, recipientsInQuorl } from '../core/org/recipientsInQuorl.ts'
import { hasRight } from '../core/org/rights.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { parseTime } from '../core/time/period.ts'
import { unixNow } from '../core/time/time.ts'
import { editVersion, recordEdit } from '../entries/editing/edits.ts'
import { noFiles, poolsOf } from '../entries/files/attachments.ts'
import { applyUploads } from '../entries/files/applyUploads.ts'
import { requireSavedSession, sessionFiles } from '../entries/files/uploadSessions.ts'
import { requireEntry } from '../entries/requireEntry.ts'
import { markEntryRead } from '../entries/readers.ts'
import { cleanHtml, maxTextLength } from '../entries/richText.ts'
import { endDraft } from '../entries/templates/sentDrafts.ts'
import { recordTemplateUse } from '../entries/templates/recentTemplates.ts'
import { usersIn } from '../tasks/people.ts'
import { ideaCategoryNamed } from './ideaCategories.ts'
import type { PostDescription } from './postDescription.ts'
import { endOf, postForm, invalidFields } from './postForm.ts'
import { postEntry } from './postKind.ts'
import { listRecords, recipientsOf } from './records.ts'
import { requireWriter } from './rights.ts'
import { optionsOf, postHead, postInList, postRow, recipientRows, type PostRow } from './rows.ts'
import { notifyNewRecipients, recordPostActivity } from './notify.ts'

type Body = { Body: SavePostRequest }

type RecipientFields = Pick<SavePostRequest, 'recipients' | 'groupRecipients' | 'groupsAllowed'>

function writeRecipients(db: Database, postID: number, quorlID: number, request: RecipientFields) {
  const { recipients: user, groupRecipients: group, groupsAllowed } = request
  db.run('DELETE FROM postRecipients WHERE postID = ?', postID)
  insertForRecipients(db, 'postRecipients', { postID }, quorlID, { user, group })
  insertForRecipients(db, 'postRecipients', { postID, isReader: 1 }, quorlID, { group: groupsAllowed })
}

/** Routes for creating and changing posts of one kind. */
export function postSaveRoutes(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind } = description
  const { needsText, needsRecipients, defaultAudience } = postRules[kind]
  const { path, savesByID } = postFormatOf(kind)
  const { rights, lock } = areaInfo(kind)
  const module = rights[0]!

  const filesOf = (ID: number) => (poolsOf(db, { kind, ID, dayID: 0 }).get('') ?? noFiles).attachements

  /**
   * Returns everything that users can change in a post except for its text. Compared before and after saving, it shows
   * whether anything has changed.
   */
  const contentSnapshot = (ID: number) =>
    JSON.stringify([{ ...postHead(db, ID), lastAction: 0 }, recipientRows(db, ID), filesOf(ID).map(file => file.ID)])

  /**
   * Creates or changes a post. `onlyCorrects`: users who may not publish can only change the title, text and files of a
   * published post.
   */
  function save(request: FastifyRequest<Body>, previous?: PostRow, onlyCorrects = false): SavePostAnswer {
    const { body } = request
    const { userID } = sessionOf(request)
    const quorlID = previous?.quorlID ?? Number(body.quorlID)
    const session = body.ticket ? requireSavedSession(db, body.ticket, userID) : undefined
    // Without an upload session the files are unchanged.
    const files = session ? sessionFiles(db, session) : previous ? filesOf(previous.ID) : []
    const hasFiles = !needsText && files.some(file => !hasValue(file.hidden))
    const fields = invalidFields(body, hasFiles)
    if (fields.length) return { success: false, error: 'validationFailure', dataValidation: { fields } }

    const now = unixNow()
    const createTime = publishTime(request, quorlID, previous, now)
    const { options, endTime } = endOf(body, timezoneOf(db, userID), createTime, previous)
    // A post that others can read can't become a draft.
    const isTemplate = previous ? !!previous.isTemplate : body.type === 'TEMPLATE'
    const isSilent = isTemplate || hasValue(body.silent)
    const notifyChange = hasValue(body.tellsChange) && !onlyCorrects
    const notifyLater = createTime > now && !isSilent && !previous?.isTold
    const row: Omit<PostRow, 'ID'> = {
      kind,
      quorlID,
      title: body.title.trim(),
      text: cleanHtml(body.text),
      readPublic: audienceOf(request, quorlID, previous),
      recipientEdit: hasValue(body.recipientEdit) ? 1 : 0,
      tags: body.tags ?? '',
      isTemplate: isTemplate ? 1 : 0,
      isDraft: isTemplate && hasValue(body.isDraft) ? 1 : 0,
      templateID: Number(body.templateID) || null,
      createrID: previous?.createrID ?? userID,
      createTime,
      lastAction: isTemplate ? now : Math.max(now, createTime),
      isTold: notifyLater ? 0 : 1,
      endTime,
      options: JSON.stringify({
        ...(previous && optionsOf(previous)),
        ...options,
        ...categoryOf(body, quorlID),
      }),
    }

    return db.transaction(() => {
      if (previous) recordEdit(request, { kind, ID: previous.ID })
      const before = previous && contentSnapshot(previous.ID)
      // New recipients are notified separately, unless the post is saved silently. If it wasn't published before, all
      // recipients are notified anyway.
      const wasPublished = previous?.isTold && previous.createTime <= now
      const previousRecipients = wasPublished && !isSilent ? recipientsOf(db, previous) : undefined
      const ID = previous?.ID ?? db.insert('posts', row)
      const { title, text, lastAction } = row
      if (previous) db.update('posts', ID, onlyCorrects ? { title, text, lastAction } : row)
      // A post for everybody has no recipients, unless its kind always needs some.
      const recipients = body.public === 2 && !needsRecipients ? { groupsAllowed: body.groupsAllowed } : body
      if (!onlyCorrects) writeRecipients(db, ID, quorlID, recipients)
      // Load the post with only the beginning of its text: loading a very long text twice more would take time.
      const post = postInList(db, ID)!
      const entry = postEntry(db, post)
      applyUploads(db, { ticket: body.ticket, userID, isHidden: isTemplate }, entry)
      if (!previous) markEntryRead(db, entry, userID)
      if (!previous && !isTemplate) recordTemplateUse(db, userID, row.templateID ?? 0)
      // Saving without changes doesn't count as activity, unless the user wants to notify others of the previous
      // change.
      const isUnchanged = !notifyChange && previous?.text === row.text && contentSnapshot(ID) === before
      if (isUnchanged) db.update('posts', ID, { lastAction: previous!.lastAction })
      if (!isTemplate && !notifyLater && !isUnchanged) {
        if (previous?.isTold) recordPostActivity(db, post, userID, 'edit', !notifyChange)
        else recordPostActivity(db, post, userID, 'create', isSilent)
      }
      if (previousRecipients) notifyNewRecipients(db, post, userID, previousRecipients)
      // Return the post as lists show it, so that the app can update them. The app loads the whole text when the post
      // is opened.
      const [saved] = listRecords(db, description, [postInList(db, ID)!], userID)
      endDraft(request, !previous)
      return { success: true, [kind]: saved, attachements: filesOf(ID), editVersion: editVersion(db, { kind, ID }) }
    })
  }

  /**
   * Returns the selected category of an idea. Drafts need none. If the form couldn't load the categories, the previous
   * one stays.
   */
  function categoryOf({ chosenCategoryName: name, type }: SavePostRequest, quorlID: number) {
    if (!name && type !== 'TEMPLATE') return {}
    const categoryID = name ? ideaCategoryNamed(db, quorlID, name) : undefined
    if (!categoryID && type !== 'TEMPLATE') throw new HttpError(400, 'This category does not exist any more')
    return { categoryID }
  }

  /** Only users with the right "prepare" can schedule a post for later. */
  function publishTime(request: FastifyRequest<Body>, quorlID: number, previous: PostRow | undefined, now: number) {
    const { publishTime, publishDate } = request.body
    const { userID } = sessionOf(request)
    const isLater = publishTime === 'datetime' && hasRight(db, userID, quorlID, module, 'prepare')
    const selectedTime = isLater ? parseTime(publishDate, timezoneOf(db, userID)) : undefined
    return selectedTime ?? (publishTime === 'now' ? now : (previous?.createTime ?? now))
  }

  /** Users without the right "private" can't restrict who reads a post. */
  function audienceOf(request: FastifyRequest<Body>, quorlID: number, previous?: PostRow): 0 | 1 | 2 {
    const audience = request.body.public
    if (audience === 2 || audience === previous?.readPublic) return audience
    const mayChoose = hasRight(db, sessionOf(request).userID, quorlID, module, 'private')
    return mayChoose ? (Math.max(0, audience) as 0 | 1) : defaultAudience
  }

  function requirePeople({ body }: FastifyRequest<Body>, quorlID: number, isNew = false) {
    if ((body.public === 2 && !needsRecipients) || body.type === 'TEMPLATE') return
    const recipients = recipientsInQuorl(db, quorlID, { user: body.recipients, group: body.groupRecipients })
    if (!recipients.user.length && !recipients.group.length) throw new HttpError(400, 'Please choose who may read this')
    // Drafts and templates may still name users who have left, and groups without members.
    if (isNew && !usersIn(db, quorlID, recipients, lock!).length) {
      throw new HttpError(400, 'All recipient accounts are deactivated. Please select different recipients.')
    }
  }

  const create = (request: FastifyRequest<Body>) => {
    requirePeople(request, requireWriter(request, kind), true)
    return save(request)
  }

  const change = (request: FastifyRequest<Body>, ID: Id) => {
    const entry = requireEntry(request, { kind, ID: Number(ID), dayID: 0 })
    const { edit, close } = entry.rights(sessionOf(request).userID)
    if (!edit) throw new HttpError(403, 'You are not allowed to do this.')
    if (close) requirePeople(request, entry.quorlID)
    return save(request, postRow(db, entry.ID)!, !close)
  }

  const options = { bodyLimit: 2 * maxTextLength, schema: { body: postForm } }
  if (savesByID) {
    app.post<Body>(`/${path}/save`, options, request => {
      const ID = (request.body as unknown as Record<string, Id | null>)[`${kind}ID`]
      return ID ? change(request, ID) : create(request)
    })
    return
  }
  app.post<Body>(`/${path}/create`, options, create)
  app.post<Body & { Params: { ID: Id } }>(`/${path}/change/:ID`, options, request => change(request, request.params.ID))
}
