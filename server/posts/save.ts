import { hasValue, type Flag, type Id } from '../../api/common.ts'
import { areaInfo } from '../../api/org/entryTypes.ts'
import {
  postRules,
  postFormatOf,
  type PostKind,
  type SavePostAnswer,
  type SavePostRequest,
} from '../../api/posts/posts.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { timezoneOf } from '../core/org/people.ts'
import { insertForRecipients, recipientsInQuorl } from '../core/org/recipientsInQuorl.ts'
import { hasRight } from '../core/org/rights.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { requireTime } from '../core/time/period.ts'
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
type SaveRequest = FastifyRequest<Body>

/** Routes for creating and changing posts of one kind. */
export function postSaveRoutes(app: FastifyInstance, description: PostDescription) {
  const { kind } = description
  const { path, savesByID } = postFormatOf(kind)
  const options = { bodyLimit: 2 * maxTextLength, schema: { body: postForm } }

  if (savesByID) {
    app.post<Body>(`/${path}/save`, options, request => {
      const ID = (request.body as unknown as Record<string, Id | null>)[`${kind}ID`]
      return ID ? changePost(request, description, ID) : createPost(request, description)
    })
    return
  }
  app.post<Body>(`/${path}/create`, options, request => createPost(request, description))
  app.post<Body & { Params: { ID: Id } }>(`/${path}/change/:ID`, options, request =>
    changePost(request, description, request.params.ID),
  )
}

function createPost(request: SaveRequest, description: PostDescription): SavePostAnswer {
  const { body, server } = request
  const { db } = server
  const { kind } = description
  const { userID } = sessionOf(request)
  const quorlID = requireWriter(request, kind)
  requireRecipients(request, kind, quorlID, { mustBeActive: true })
  const files = body.ticket ? uploadedFiles(request, body.ticket) : []
  const fields = findInvalidFields(body, kind, files)
  if (fields.length) return { success: false, error: 'validationFailure', dataValidation: { fields } }

  const row = rowToSave(request, kind, quorlID)
  return db.transaction(() => {
    const ID = db.insert('posts', row)
    writeRecipients(db, kind, ID, quorlID, body)
    const post = postInList(db, ID)!
    const entry = postEntry(db, post)
    applyUploads(db, { ticket: body.ticket, userID, isHidden: !!row.isTemplate }, entry)
    markEntryRead(db, entry, userID)
    if (!row.isTemplate) {
      recordTemplateUse(db, userID, row.templateID ?? 0)
      // If `isTold` is 0, the post is scheduled for later, and `notifyPublished` notifies its recipients then.
      if (row.isTold) recordPostActivity(db, post, userID, 'create', { isSilent: hasValue(body.silent) })
    }
    return finishSaving(request, description, ID, { isNew: true })
  })
}

function changePost(request: SaveRequest, description: PostDescription, postID: Id): SavePostAnswer {
  const { body, server } = request
  const { db } = server
  const { kind } = description
  const entry = requireEntry(request, { kind, ID: Number(postID), dayID: 0 })
  const { ID, quorlID } = entry
  const { edit: mayEdit, close: mayPublish } = entry.rights(sessionOf(request).userID)
  if (!mayEdit) throw new HttpError(403, 'You don’t have permission to do this.')
  if (mayPublish) requireRecipients(request, kind, quorlID)
  const previous = postRow(db, ID)!
  // Without an upload session the files are unchanged.
  const files = body.ticket ? uploadedFiles(request, body.ticket) : filesOf(db, previous)
  const fields = findInvalidFields(body, kind, files)
  if (fields.length) return { success: false, error: 'validationFailure', dataValidation: { fields } }

  const row = rowToSave(request, kind, quorlID, previous)
  return db.transaction(() => {
    updatePost(request, previous, row, { mayPublish })
    return finishSaving(request, description, ID, { isNew: false })
  })
}

/** Stores a changed post, and notifies its readers of what is new to them. Call this inside a transaction. */
function updatePost(
  request: SaveRequest,
  previous: PostRow,
  row: Omit<PostRow, 'ID'>,
  { mayPublish }: { mayPublish: boolean },
) {
  const { body, server } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const { ID, kind, quorlID } = previous
  const isSilent = !!row.isTemplate || hasValue(body.silent)
  const notifiesOfChange = mayPublish && hasValue(body.tellsChange)
  recordEdit(request, { kind, ID })
  const previousSnapshot = contentSnapshot(db, previous)
  // New recipients are notified separately, unless the post is saved silently. If it wasn't published before, all
  // recipients are notified anyway.
  const wasPublished = previous.isTold && previous.createTime <= unixNow()
  const previousRecipients = wasPublished && !isSilent ? recipientsOf(db, previous) : undefined

  if (mayPublish) {
    db.update('posts', ID, row)
    writeRecipients(db, kind, ID, quorlID, body)
  } else {
    // Users who may not publish can only correct the title, text and files of a published post.
    const { title, text, lastAction } = row
    db.update('posts', ID, { title, text, lastAction })
  }
  // Load the post with only the beginning of its text: loading a very long text twice more would take time.
  const post = postInList(db, ID)!
  applyUploads(db, { ticket: body.ticket, userID, isHidden: !!row.isTemplate }, postEntry(db, post))

  // Saving without changes doesn't count as activity, unless the user wants to notify others of the previous change.
  const isUnchanged =
    !notifiesOfChange && previous.text === row.text && contentSnapshot(db, previous) === previousSnapshot
  if (isUnchanged) {
    db.update('posts', ID, { lastAction: previous.lastAction })
  } else if (!row.isTemplate && row.isTold) {
    if (previous.isTold) recordPostActivity(db, post, userID, 'edit', { isSilent: !notifiesOfChange })
    else recordPostActivity(db, post, userID, 'create', { isSilent })
  }
  if (previousRecipients) notifyNewRecipients(db, post, userID, previousRecipients)
}

/** Deletes the draft of a saved post, and returns the response. */
function finishSaving(
  request: SaveRequest,
  description: PostDescription,
  ID: number,
  { isNew }: { isNew: boolean },
): SavePostAnswer {
  const { db } = request.server
  const { kind } = description
  // Return the post as lists show it, so that the app can update them. The app loads the whole text when the post is
  // opened.
  const [savedPost] = listRecords(db, description, [postInList(db, ID)!], sessionOf(request).userID)
  endDraft(request, isNew)
  return {
    success: true,
    [kind]: savedPost,
    attachements: filesOf(db, { kind, ID }),
    editVersion: editVersion(db, { kind, ID }),
  }
}

/** Throws if a post that isn't for everybody names no recipients. Templates and drafts need none. */
function requireRecipients(
  { body, server: { db } }: SaveRequest,
  kind: PostKind,
  quorlID: number,
  { mustBeActive = false } = {},
) {
  if (isForEverybody(body, kind) || body.type === 'TEMPLATE') return
  const recipients = recipientsInQuorl(db, quorlID, { user: body.recipients, group: body.groupRecipients })
  if (!recipients.user.length && !recipients.group.length) throw new HttpError(400, 'Please choose who can read this')
  // A new post may come from a draft or template that still names users who have left, and groups without members.
  if (mustBeActive && !usersIn(db, quorlID, recipients, areaInfo(kind).lock!).length) {
    throw new HttpError(400, 'All recipient accounts are deactivated. Please select different recipients.')
  }
}

/** Whether a post has no recipients, since everybody may read it. Some kinds always need recipients. */
const isForEverybody = ({ public: audience }: SavePostRequest, kind: PostKind) =>
  audience === 2 && !postRules[kind].needsRecipients

function uploadedFiles(request: SaveRequest, ticket: string) {
  const { db } = request.server
  const session = requireSavedSession(db, ticket, sessionOf(request).userID)
  return sessionFiles(db, session)
}

const filesOf = (db: Database, { kind, ID }: Pick<PostRow, 'kind' | 'ID'>) =>
  (poolsOf(db, { kind, ID, dayID: 0 }).get('') ?? noFiles).attachements

/** Returns the invalid fields of the form. `files` are those that the post has after saving. */
function findInvalidFields(body: SavePostRequest, kind: PostKind, files: { hidden?: Flag }[]) {
  const isTextOptional = !postRules[kind].needsText && files.some(({ hidden }) => !hasValue(hidden))
  return invalidFields(body, { isTextOptional })
}

/** Returns the row of a post as the user wants to save it. `previous` is undefined for a new post. */
function rowToSave(request: SaveRequest, kind: PostKind, quorlID: number, previous?: PostRow): Omit<PostRow, 'ID'> {
  const { body, server } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const now = unixNow()
  const createTime = publishTimeOf(request, kind, quorlID, now, previous)
  const { options, endTime } = endOf(body, timezoneOf(db, userID), createTime, previous)
  // A post that others can read can't become a draft.
  const isTemplate = previous ? !!previous.isTemplate : body.type === 'TEMPLATE'
  const isSilent = isTemplate || hasValue(body.silent)
  const notifiesLater = createTime > now && !isSilent && !previous?.isTold
  const previousOptions = previous && optionsOf(previous)
  return {
    kind,
    quorlID,
    title: body.title.trim(),
    text: cleanHtml(body.text),
    readPublic: audienceOf(request, kind, quorlID, previous),
    recipientEdit: hasValue(body.recipientEdit) ? 1 : 0,
    tags: body.tags ?? '',
    isTemplate: isTemplate ? 1 : 0,
    isDraft: isTemplate && hasValue(body.isDraft) ? 1 : 0,
    templateID: Number(body.templateID) || null,
    createrID: previous?.createrID ?? userID,
    createTime,
    lastAction: isTemplate ? now : Math.max(now, createTime),
    isTold: notifiesLater ? 0 : 1,
    endTime,
    options: JSON.stringify({
      ...previousOptions,
      ...options,
      categoryID: categoryOf(db, body, quorlID, previousOptions?.categoryID),
    }),
  }
}

/** Returns the ID of the selected category. Only ideas have one. */
function categoryOf(db: Database, body: SavePostRequest, quorlID: number, previousID: unknown): unknown {
  const { chosenCategoryName: name, type } = body
  const isTemplate = type === 'TEMPLATE'
  // Templates and drafts need no category. Other forms send none if they couldn't load the categories.
  if (!name) return isTemplate ? undefined : previousID
  const categoryID = ideaCategoryNamed(db, quorlID, name)
  if (!categoryID && !isTemplate) throw new HttpError(400, 'This category no longer exists')
  return categoryID
}

/** Returns when a post is published. Only users with the right "prepare" can schedule it for later. */
function publishTimeOf(request: SaveRequest, kind: PostKind, quorlID: number, now: number, previous?: PostRow): number {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const { publishTime, publishDate } = request.body
  if (publishTime === 'now') return now
  const previousTime = previous?.createTime ?? now
  const isScheduled = publishTime === 'datetime' && hasRight(db, userID, quorlID, rightsModuleOf(kind), 'prepare')
  if (!isScheduled) return previousTime
  return requireTime(publishDate, timezoneOf(db, userID))
}

/** Returns who may read a post. Throws if the user may publish posts of this kind only for everybody. */
function audienceOf(request: SaveRequest, kind: PostKind, quorlID: number, previous?: PostRow): PostRow['readPublic'] {
  const { public: audience, type } = request.body
  if (audience === 2 || audience === previous?.readPublic) return audience
  // Drafts and templates keep the selection. Otherwise, a draft for some people would later be sent to everybody.
  const isPublished = type !== 'TEMPLATE'
  if (isPublished && postRules[kind].defaultAudience === 2) {
    const { userID } = sessionOf(request)
    const mayRestrict = hasRight(request.server.db, userID, quorlID, rightsModuleOf(kind), 'private')
    if (!mayRestrict) throw new HttpError(403, 'This can only be published for everybody.')
  }
  return audience === 1 ? 1 : 0
}

const rightsModuleOf = (kind: PostKind) => areaInfo(kind).rights[0]!

function writeRecipients(db: Database, kind: PostKind, postID: number, quorlID: number, body: SavePostRequest) {
  db.run('DELETE FROM postRecipients WHERE postID = ?', postID)
  if (!isForEverybody(body, kind)) {
    const recipients = { user: body.recipients, group: body.groupRecipients }
    insertForRecipients(db, 'postRecipients', { postID }, quorlID, recipients)
  }
  insertForRecipients(db, 'postRecipients', { postID, isReader: 1 }, quorlID, { group: body.groupsAllowed })
}

/**
 * Returns everything that users can change in a post except for its text. Compared before and after saving, it shows
 * whether anything has changed.
 */
const contentSnapshot = (db: Database, post: Pick<PostRow, 'kind' | 'ID'>) =>
  JSON.stringify([
    { ...postHead(db, post.ID), lastAction: 0 },
    recipientRows(db, post.ID),
    filesOf(db, post).map(file => file.ID),
  ])
