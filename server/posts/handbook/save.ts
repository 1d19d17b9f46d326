import type { ArticleBase, ArticleRights, SaveArticleAnswer, SaveArticleRequest } from '../../../api/posts/articles.ts'
import { hasValue, type Id, type RecipientsJson } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { insertForRecipients } from '../../core/org/recipientsInQuorl.ts'
import { hasRight, requireArea, requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
  unused,
} from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { editVersion, recordEdit } from '../../entries/editing/edits.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { requireSavedSession, sessionFiles } from '../../entries/files/uploadSessions.ts'
import { requireEntry } from '../../entries/requireEntry.ts'
import { markEntryRead } from '../../entries/readers.ts'
import { cleanHtml, maxTextLength } from '../../entries/richText.ts'
import { endDraft } from '../../entries/templates/sentDrafts.ts'
import { recordTemplateUse } from '../../entries/templates/recentTemplates.ts'
import { invalidFields } from '../postForm.ts'
import { nextReview } from './approvals.ts'
import { categoryRow, rootOf } from './categoryTree.ts'
import { joinGroup, articleLanguage } from './languageGroups.ts'
import { articleRecord } from './records.ts'
import { articleRights, relationTo, writesInCategory } from './rights.ts'
import { articleRef, articleRow, partOf, versionRow, type ArticleRow } from './rows.ts'
import { markVersionRead } from './versionReaders.ts'
import { addArticle, saveText, type ArticleText } from './saveText.ts'

type Body = { Body: SaveArticleRequest }
type SaveRequest = FastifyRequest<Body>

const IDs = { type: 'array', items: idSchema, maxItems: 1000 }
const bases = { enum: [5, 3, 2] }
const people = objectSchema({}, { read: IDs, edit: IDs })
const days = { type: 'integer', minimum: 0, maximum: 10_000, nullable: true }
const articleForm = objectSchema<SaveArticleRequest>(
  { title: stringSchema(10_000), text: stringSchema(maxTextLength), quorlID: idSchema },
  {
    tags: stringSchema(5000),
    category: optionalIdSchema,
    lang: nullableStringSchema(50),
    langGroup: optionalIdSchema,
    notify: { type: 'array', items: { enum: ['creater', 'editors', 'everyone', 'individualSelection'] }, maxItems: 4 },
    recipients: IDs,
    groupRecipients: IDs,
    base: objectSchema({}, { read: bases, edit: bases }),
    userRights: people,
    groupRights: people,
    ticket: nullableStringSchema(200),
    reviewInterval: days,
    versionDeletionDays: days,
    comments: nullableStringSchema(5000),
    templateID: optionalIdSchema,
    type: nullableStringSchema(20),
    newVersion: scalarSchema,
    isDraft: scalarSchema,
    editVersion: idSchema,
    notifyChoice: unused,
    createFromArticle: unused,
  },
)

function writePeople(
  db: Database,
  { ID: articleID, quorlID }: Pick<ArticleRow, 'ID' | 'quorlID'>,
  action: keyof ArticleRights | 'notify',
  people: RecipientsJson,
) {
  db.run('DELETE FROM articlePeople WHERE articleID = ? AND action = ?', articleID, action)
  insertForRecipients(db, 'articlePeople', { articleID, action }, quorlID, people)
}

/** Readers and editors of an article are those of its category by default. `ArticleBase` explains the numbers. */
const defaultBase: ArticleBase = 5

/** Stores who may read and edit an article, besides those whom its category allows. */
function writeReadersAndEditors(
  db: Database,
  article: Pick<ArticleRow, 'ID' | 'quorlID'>,
  { base, userRights, groupRights }: SaveArticleRequest,
) {
  for (const right of ['read', 'edit'] as const) {
    const usesCategoryOnly = (base?.[right] ?? defaultBase) === defaultBase
    const people = usesCategoryOnly ? {} : { user: userRights?.[right], group: groupRights?.[right] }
    writePeople(db, article, right, people)
  }
}

/** Creates an article, or changes the `previous` one. */
function saveArticle(request: SaveRequest, quorlID: number, previous?: ArticleRow): SaveArticleAnswer {
  const { body, server } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const fields = invalidFields(body, { isTextOptional: hasFiles(request, previous) })
  if (fields.length) {
    return { success: false, error: 'validationFailure', dataValidation: { fields } } as SaveArticleAnswer
  }

  // An article that others can read can't become a draft.
  const isTemplate = previous ? !!previous.isTemplate : body.type === 'TEMPLATE'
  const categoryID = requireCategory(request, quorlID, isTemplate, previous)
  const choosesReaders = mayChooseReaders(request, quorlID, previous)
  const settings = settingsToSave(request, quorlID, categoryID, choosesReaders, previous)
  const title = body.title.trim()
  const text: ArticleText = {
    title,
    text: cleanHtml(body.text),
    tags: body.tags ?? '',
    comments: body.comments || null,
  }

  return db.transaction(() => {
    if (previous) {
      recordEdit(request, articleRef(previous))
      db.update('articles', previous.ID, settings)
    }
    const ID = previous?.ID ?? insertArticle(request, { ...settings, title, quorlID, isTemplate: isTemplate ? 1 : 0 })
    if (choosesReaders) writeReadersAndEditors(db, { ID, quorlID }, body)
    writePeople(db, { ID, quorlID }, 'notify', { user: body.recipients, group: body.groupRecipients })
    if (body.langGroup && !isTemplate) joinGroup(request, articleRow(db, ID)!, body.langGroup)
    const author = { userID, ticket: body.ticket, hash: null }
    saveText(db, articleRow(db, ID)!, text, author, { getsNewNumber: hasValue(body.newVersion) })

    // Load the article again, since saving the text may have published it.
    const article = articleRow(db, ID)!
    if (!previous) markEntryRead(db, articleRef(article), userID)
    markVersionRead(db, article, userID)
    endDraft(request, !previous)
    const version = editVersion(db, articleRef(article))
    return { success: true, article: articleRecord(db, article, userID), editVersion: version }
  })
}

/** Inserts an article without its text, and returns its ID. */
function insertArticle(request: SaveRequest, article: Omit<Parameters<typeof addArticle>[1], 'createrID'>): number {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const templateID = Number(request.body.templateID) || null
  const ID = addArticle(db, { ...article, templateID, createrID: userID })
  if (!article.isTemplate) recordTemplateUse(db, userID, templateID ?? 0)
  return ID
}

/** Whether the article has files after saving. Then it needs no text. */
function hasFiles(request: SaveRequest, previous?: ArticleRow): boolean {
  const { db } = request.server
  const { ticket } = request.body
  if (ticket) {
    const session = requireSavedSession(db, ticket, sessionOf(request).userID)
    return sessionFiles(db, session).length > 0
  }
  // Without an upload session, the article keeps the files of its latest version.
  if (!previous) return false
  const latestVersion = versionRow(db, previous.pendingID ?? previous.currentID)
  return !!latestVersion && !!findPool(db, articleRef(previous), partOf(latestVersion))
}

/** Returns the columns of `articles` that the user can change. The title and the text are stored with the version. */
function settingsToSave(
  { body, server: { db } }: SaveRequest,
  quorlID: number,
  categoryID: number,
  choosesReaders: boolean,
  previous?: ArticleRow,
) {
  const now = unixNow()
  const settings: Pick<ArticleRow, 'categoryID' | 'lang'> & Partial<ArticleRow> = {
    categoryID,
    lang: articleLanguage(db, quorlID, body.lang ?? previous?.lang),
    notify: JSON.stringify([...new Set(body.notify ?? [])]),
    versionDeletionDays: body.versionDeletionDays || null,
    lastChange: now,
  }
  if (choosesReaders) {
    settings.readBase = body.base?.read ?? defaultBase
    settings.editBase = body.base?.edit ?? defaultBase
  }
  const reviewInterval = body.reviewInterval || null
  const previousInterval = previous?.reviewInterval ?? null
  // The next review is due a whole interval after this change. If the interval stays the same, so does its date.
  if (reviewInterval === previousInterval) return settings
  return { ...settings, reviewInterval, ...nextReview(reviewInterval, now) }
}

/**
 * Whether the user may choose who reads and edits the article. If not, an existing article keeps its settings, and a
 * new one is for everybody who can read its category.
 */
function mayChooseReaders(request: SaveRequest, quorlID: number, previous?: ArticleRow): boolean {
  const { db } = request.server
  const { userID } = sessionOf(request)
  if (previous) return articleRights(relationTo(db, previous, userID)).administrate
  const mayChoose =
    hasRight(db, userID, quorlID, 'handbook', 'private') || hasRight(db, userID, quorlID, 'handbook', 'administrate')
  const { read = defaultBase, edit = defaultBase } = request.body.base ?? {}
  const hasChosen = read !== defaultBase || edit !== defaultBase
  if (hasChosen && !mayChoose) throw new HttpError(403, 'You don’t have permission to do this.')
  return mayChoose
}

/** Returns the ID of the selected category, or throws if the user may not write there. */
function requireCategory(request: SaveRequest, quorlID: number, isTemplate: boolean, previous?: ArticleRow): number {
  const { db } = request.server
  const selectedID = Number(request.body.category) || previous?.categoryID
  const category = selectedID ? categoryRow(db, selectedID) : rootOf(db, quorlID)
  if (category?.quorlID !== quorlID) throw new HttpError(400, 'This category no longer exists')
  // Editors of an article may not have the right to write in its category, so check that only if the article moves.
  const isMoved = category.ID !== previous?.categoryID
  if (!isTemplate && isMoved && !writesInCategory(db, category.ID, sessionOf(request).userID)) {
    throw new HttpError(403, 'You don’t have permission to write in this category.')
  }
  return category.ID
}

/** Routes for saving articles, including the content of templates and drafts. */
export function articleSaveRoutes(app: FastifyInstance) {
  const options = { bodyLimit: 2 * maxTextLength, schema: { body: articleForm } }

  app.post<Body>('/article/create', options, request => {
    const { quorlID, type, isDraft } = request.body
    // Only templates for others require the right "write": the category decides who may write an article, and nobody
    // else sees a draft.
    const isForOthers = type === 'TEMPLATE' && !hasValue(isDraft)
    const allowedQuorlID = isForOthers
      ? requireRight(request, quorlID, 'handbook', 'write')
      : requireArea(request, quorlID, 'noHandbook')
    return saveArticle(request, allowedQuorlID)
  })

  app.post<Body & { Params: { ID: Id } }>('/article/change/:ID', options, request => {
    const entry = requireEntry(request, { kind: 'article', ID: Number(request.params.ID), dayID: 0 })
    if (!entry.rights(sessionOf(request).userID).edit) throw new HttpError(403, 'You don’t have permission to do this.')
    return saveArticle(request, entry.quorlID, articleRow(app.db, entry.ID)!)
  })
}
