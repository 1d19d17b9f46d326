import { hasValue, type Id } from '../../api/common.ts'
import { areaInfo } from '../../api/house/entryTypes.ts'
import { postRules, wordsOfPost, type SavePostAnswer, type SavePostRequest } from '../../api/posts/posts.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { timezoneOf } from '../core/house/people.ts'
import { addChosen, chosen } from '../core/house/chosen.ts'
import { hasRight } from '../core/house/rights.ts'
import { sessionOf } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'
import { readMoment } from '../core/time/period.ts'
import { unixNow } from '../core/time/time.ts'
import { editVersion, noteEdit } from '../entries/editing/edits.ts'
import { noFiles, poolsOf } from '../entries/files/attachments.ts'
import { takeUploads } from '../entries/files/takeUploads.ts'
import { savedSession, sessionFiles } from '../entries/files/uploadSessions.ts'
import { openEntry } from '../entries/openEntry.ts'
import { readEntry } from '../entries/readers.ts'
import { cleanHtml, longestText } from '../entries/richText.ts'
import { endDraft } from '../entries/templates/sent.ts'
import { rememberUse } from '../entries/templates/uses.ts'
import { peopleIn } from '../tasks/people.ts'
import { ideaCategoryNamed } from './ideaCategories.ts'
import type { PostDescription } from './postDescription.ts'
import { endOf, postForm, wrongFields } from './postForm.ts'
import { postEntry } from './postKind.ts'
import { listRecords, recipientsOf } from './records.ts'
import { requireWriter } from './rights.ts'
import { optionsOf, postHead, postInList, postRow, recipientRows, type PostRow } from './rows.ts'
import { tellAdded, tellOfPost } from './tell.ts'

type Body = { Body: SavePostRequest }

type Chosen = Pick<SavePostRequest, 'recipients' | 'groupRecipients' | 'groupsAllowed'>

function writeRecipients(db: Database, postID: number, quorlID: number, request: Chosen) {
  const { recipients: user, groupRecipients: group, groupsAllowed } = request
  db.run('DELETE FROM postRecipients WHERE postID = ?', postID)
  addChosen(db, 'postRecipients', { postID }, quorlID, { user, group })
  addChosen(db, 'postRecipients', { postID, isReader: 1 }, quorlID, { group: groupsAllowed })
}

/** Creates and changes posts of one kind. */
export function savePosts(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind } = description
  const { needsText, needsPeople, usualAudience } = postRules[kind]
  const { path, savesByID } = wordsOfPost(kind)
  const { rights, lock } = areaInfo(kind)
  const module = rights[0]!

  const filesOf = (ID: number) => (poolsOf(db, { kind, ID, dayID: 0 }).get('') ?? noFiles).attachements

  /** All that people can change of it besides its text. */
  const contentOf = (ID: number) =>
    JSON.stringify([{ ...postHead(db, ID), lastAction: 0 }, recipientRows(db, ID), filesOf(ID).map(file => file.ID)])

  /** Whoever may publish nothing mends the words and files of what others have published. */
  function save(request: FastifyRequest<Body>, former?: PostRow, onlyMends = false): SavePostAnswer {
    const { body } = request
    const { userID } = sessionOf(request)
    const quorlID = former?.quorlID ?? Number(body.quorlID)
    const session = body.ticket ? savedSession(db, body.ticket, userID) : undefined
    // Without a session they stay as they are.
    const files = session ? sessionFiles(db, session) : former ? filesOf(former.ID) : []
    const hasFiles = !needsText && files.some(file => !hasValue(file.hidden))
    const fields = wrongFields(body, hasFiles)
    if (fields.length) return { success: false, error: 'validationFailure', dataValidation: { fields } }

    const now = unixNow()
    const createTime = publishTime(request, quorlID, former, now)
    const { options, endTime } = endOf(body, timezoneOf(db, userID), createTime, former)
    // Nobody turns a post that others read into a draft of her own.
    const isTemplate = former ? !!former.isTemplate : body.type === 'TEMPLATE'
    const isSilent = isTemplate || hasValue(body.silent)
    const tellsChange = hasValue(body.tellsChange) && !onlyMends
    const tellsLater = createTime > now && !isSilent && !former?.isTold
    const row: Omit<PostRow, 'ID'> = {
      kind,
      quorlID,
      title: body.title.trim(),
      text: cleanHtml(body.text),
      readPublic: audienceOf(request, quorlID, former),
      recipientEdit: hasValue(body.recipientEdit) ? 1 : 0,
      tags: body.tags ?? '',
      isTemplate: isTemplate ? 1 : 0,
      isDraft: isTemplate && hasValue(body.isDraft) ? 1 : 0,
      templateID: Number(body.templateID) || null,
      createrID: former?.createrID ?? userID,
      createTime,
      lastAction: isTemplate ? now : Math.max(now, createTime),
      isTold: tellsLater ? 0 : 1,
      endTime,
      options: JSON.stringify({
        ...(former && optionsOf(former)),
        ...options,
        ...categoryOf(body, quorlID),
      }),
    }

    return db.transaction(() => {
      if (former) noteEdit(request, { kind, ID: former.ID })
      const before = former && contentOf(former.ID)
      // Of what isn't out yet, and comes without a word, nobody hears either.
      const wasOut = former?.isTold && former.createTime <= now
      const addressed = wasOut && !isSilent ? recipientsOf(db, former) : undefined
      const ID = former?.ID ?? db.insert('posts', row)
      const { title, text, lastAction } = row
      if (former) db.update('posts', ID, onlyMends ? { title, text, lastAction } : row)
      // What is for everybody is addressed to nobody else, unless the kind always names people.
      const recipients = body.public === 2 && !needsPeople ? { groupsAllowed: body.groupsAllowed } : body
      if (!onlyMends) writeRecipients(db, ID, quorlID, recipients)
      // The whole of a long text would take its time twice more.
      const post = postInList(db, ID)!
      const entry = postEntry(db, post)
      takeUploads(db, { ticket: body.ticket, userID, isHidden: isTemplate }, entry)
      if (!former) readEntry(db, entry, userID)
      if (!former && !isTemplate) rememberUse(db, userID, row.templateID ?? 0)
      // Whoever only looked and saved has told nobody anything. Of her last change she may tell people afterwards.
      const isSame = !tellsChange && former?.text === row.text && contentOf(ID) === before
      if (isSame) db.update('posts', ID, { lastAction: former!.lastAction })
      if (!isTemplate && !tellsLater && !isSame) {
        if (former?.isTold) tellOfPost(db, post, userID, 'edit', !tellsChange)
        else tellOfPost(db, post, userID, 'create', isSilent)
      }
      if (addressed) tellAdded(db, post, userID, addressed)
      // Its row in lists follows from this; whoever opens it reads the whole.
      const [saved] = listRecords(db, description, [postInList(db, ID)!], userID)
      endDraft(request, !former)
      return { success: true, [kind]: saved, attachements: filesOf(ID), editVersion: editVersion(db, { kind, ID }) }
    })
  }

  /** Ideas have one; a draft may lack it. It stays where the form couldn't read which there are. */
  function categoryOf({ chosenCategoryName: name, type }: SavePostRequest, quorlID: number) {
    if (!name && type !== 'TEMPLATE') return {}
    const categoryID = name ? ideaCategoryNamed(db, quorlID, name) : undefined
    if (!categoryID && type !== 'TEMPLATE') throw new Refusal(400, 'This category does not exist any more')
    return { categoryID }
  }

  /** Only who may prepare posts has them published later. */
  function publishTime(request: FastifyRequest<Body>, quorlID: number, former: PostRow | undefined, now: number) {
    const { publishTime, publishDate } = request.body
    const { userID } = sessionOf(request)
    const isLater = publishTime === 'datetime' && hasRight(db, userID, quorlID, module, 'prepare')
    const wish = isLater ? readMoment(publishDate, timezoneOf(db, userID)) : undefined
    return wish ?? (publishTime === 'now' ? now : (former?.createTime ?? now))
  }

  /** Who may not write to some people alone writes openly. */
  function audienceOf(request: FastifyRequest<Body>, quorlID: number, former?: PostRow): 0 | 1 | 2 {
    const wish = request.body.public
    if (wish === 2 || wish === former?.readPublic) return wish
    const mayChoose = hasRight(db, sessionOf(request).userID, quorlID, module, 'private')
    return mayChoose ? (Math.max(0, wish) as 0 | 1) : usualAudience
  }

  function requirePeople({ body }: FastifyRequest<Body>, quorlID: number, isNew = false) {
    if ((body.public === 2 && !needsPeople) || body.type === 'TEMPLATE') return
    const named = chosen(db, quorlID, { user: body.recipients, group: body.groupRecipients })
    if (!named.user.length && !named.group.length) throw new Refusal(400, 'Please choose who may read this')
    // Drafts and templates still name those who have left, and groups in which nobody is any more.
    if (isNew && !peopleIn(db, quorlID, named, lock!).length) {
      throw new Refusal(400, 'All recipient accounts are deactivated. Please select different recipients.')
    }
  }

  const create = (request: FastifyRequest<Body>) => {
    requirePeople(request, requireWriter(request, kind), true)
    return save(request)
  }

  const change = (request: FastifyRequest<Body>, ID: Id) => {
    const entry = openEntry(request, { kind, ID: Number(ID), dayID: 0 })
    const { edit, close } = entry.rights(sessionOf(request).userID)
    if (!edit) throw new Refusal(403, 'You are not allowed to do this.')
    if (close) requirePeople(request, entry.quorlID)
    return save(request, postRow(db, entry.ID)!, !close)
  }

  const options = { bodyLimit: 2 * longestText, schema: { body: postForm } }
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
