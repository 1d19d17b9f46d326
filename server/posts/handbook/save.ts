import type { ArticleRights, SaveArticleAnswer, SaveArticleRequest } from '../../../api/posts/articles.ts'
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

/** Routes for saving articles, including the content of templates and drafts. */
export function articleSaveRoutes(app: FastifyInstance) {
  const { db } = app

  function save(request: FastifyRequest<Body>, quorlID: number, previous?: ArticleRow): SaveArticleAnswer {
    const { body } = request
    const { userID } = sessionOf(request)
    const session = body.ticket ? requireSavedSession(db, body.ticket, userID) : undefined
    const base = versionRow(db, previous?.pendingID ?? previous?.currentID ?? null)
    const hasFiles = session
      ? sessionFiles(db, session).length > 0
      : !!previous && !!base && !!findPool(db, articleRef(previous), partOf(base))
    const fields = invalidFields(body, hasFiles)
    if (fields.length) {
      return { success: false, error: 'validationFailure', dataValidation: { fields } } as SaveArticleAnswer
    }

    // An article that others can read can't become a draft.
    const isTemplate = previous ? !!previous.isTemplate : body.type === 'TEMPLATE'
    const categoryID = categoryFor(request, quorlID, isTemplate, previous)
    const now = unixNow()
    const title = body.title.trim()
    const reviewInterval = body.reviewInterval || null
    const choosesReaders = mayChooseReaders(request, quorlID, previous)
    const row = {
      categoryID,
      lang: articleLanguage(db, quorlID, body.lang ?? previous?.lang),
      ...(choosesReaders && { readBase: body.base?.read ?? 5, editBase: body.base?.edit ?? 5 }),
      notify: JSON.stringify([...new Set(body.notify ?? [])]),
      ...(reviewInterval !== (previous?.reviewInterval ?? null) && {
        reviewInterval,
        ...nextReview(reviewInterval, now),
      }),
      versionDeletionDays: body.versionDeletionDays || null,
      lastChange: now,
    }
    const content: ArticleText = {
      title,
      text: cleanHtml(body.text),
      tags: body.tags ?? '',
      comments: body.comments || null,
    }
    const author = { userID, ticket: body.ticket, hash: null }

    return db.transaction(() => {
      if (previous) recordEdit(request, articleRef(previous))
      const templateID = Number(body.templateID) || null
      const ID =
        previous?.ID ??
        addArticle(db, { ...row, title, quorlID, templateID, isTemplate: isTemplate ? 1 : 0, createrID: userID })
      if (!previous && !isTemplate) recordTemplateUse(db, userID, templateID ?? 0)
      if (previous) db.update('articles', ID, row)
      if (choosesReaders) {
        for (const right of ['read', 'edit'] as const) {
          const isNamed = (body.base?.[right] ?? 5) !== 5
          const people = isNamed ? { user: body.userRights?.[right], group: body.groupRights?.[right] } : {}
          writePeople(db, { ID, quorlID }, right, people)
        }
      }
      writePeople(db, { ID, quorlID }, 'notify', { user: body.recipients, group: body.groupRecipients })
      if (body.langGroup && !isTemplate) joinGroup(request, articleRow(db, ID)!, body.langGroup)
      saveText(db, articleRow(db, ID)!, content, author, hasValue(body.newVersion))
      const article = articleRow(db, ID)!
      if (!previous) markEntryRead(db, articleRef(article), userID)
      markVersionRead(db, article, userID)
      endDraft(request, !previous)
      const version = editVersion(db, articleRef(article))
      return { success: true, article: articleRecord(db, article, userID), editVersion: version }
    })
  }

  /**
   * Whether the user may choose who reads and edits the article. If not, an existing article keeps its settings, and a
   * new one is for everybody who can read its category.
   */
  function mayChooseReaders(request: FastifyRequest<Body>, quorlID: number, previous?: ArticleRow): boolean {
    const { userID } = sessionOf(request)
    if (previous) return articleRights(relationTo(db, previous, userID)).administrate
    const mayChoose = (['private', 'administrate'] as const).some(right =>
      hasRight(db, userID, quorlID, 'handbook', right),
    )
    const { read = 5, edit = 5 } = request.body.base ?? {}
    if (!mayChoose && (read !== 5 || edit !== 5)) throw new HttpError(403, 'You are not allowed to do this.')
    return mayChoose
  }

  function categoryFor(
    request: FastifyRequest<Body>,
    quorlID: number,
    isTemplate: boolean,
    previous?: ArticleRow,
  ): number {
    const selectedID = Number(request.body.category) || previous?.categoryID
    const category = selectedID ? categoryRow(db, selectedID) : rootOf(db, quorlID)
    if (category?.quorlID !== quorlID) throw new HttpError(400, 'This category does not exist any more')
    const isMoved = category.ID !== previous?.categoryID
    if (!isTemplate && isMoved && !writesInCategory(db, category.ID, sessionOf(request).userID)) {
      throw new HttpError(403, 'You may not write in this category.')
    }
    return category.ID
  }

  const options = { bodyLimit: 2 * maxTextLength, schema: { body: articleForm } }
  app.post('/article/create', options, request => {
    const { quorlID, type, isDraft } = request.body
    // Only templates for others require the right "write": the category decides who may write an article, and nobody
    // else sees a draft.
    const isForOthers = type === 'TEMPLATE' && !hasValue(isDraft)
    return save(
      request,
      isForOthers ? requireRight(request, quorlID, 'handbook', 'write') : requireArea(request, quorlID, 'noHandbook'),
    )
  })
  app.post<Body & { Params: { ID: Id } }>('/article/change/:ID', options, request => {
    const entry = requireEntry(request, { kind: 'article', ID: Number(request.params.ID), dayID: 0 })
    if (!entry.rights(sessionOf(request).userID).edit) throw new HttpError(403, 'You are not allowed to do this.')
    return save(request, entry.quorlID, articleRow(db, entry.ID)!)
  })
}
