import type { ArticleRights, SaveArticleAnswer, SaveArticleRequest } from '../../../api/posts/articles.ts'
import { hasValue, type Id, type RecipientsJson } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { addChosen } from '../../core/house/chosen.ts'
import { hasRight, requireArea, requireRight } from '../../core/house/rights.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, record, single, text, textOrNull, unused } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { editVersion, noteEdit } from '../../entries/editing/edits.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { savedSession, sessionFiles } from '../../entries/files/uploadSessions.ts'
import { openEntry } from '../../entries/openEntry.ts'
import { readEntry } from '../../entries/readers.ts'
import { cleanHtml, longestText } from '../../entries/richText.ts'
import { endDraft } from '../../entries/templates/sent.ts'
import { rememberUse } from '../../entries/templates/uses.ts'
import { wrongFields } from '../postForm.ts'
import { nextReview } from './approving.ts'
import { categoryRow, rootOf } from './categoryTree.ts'
import { joinGroup, knownLanguage } from './languageGroups.ts'
import { articleRecord } from './records.ts'
import { articleRights, partIn, writesInCategory } from './rights.ts'
import { articlePlace, articleRow, partOf, versionRow, type ArticleRow } from './rows.ts'
import { markVersionRead } from './versionReaders.ts'
import { addArticle, writeText, type Text } from './writing.ts'

type Body = { Body: SaveArticleRequest }

const IDs = { type: 'array', items: id, maxItems: 1000 }
const bases = { enum: [5, 3, 2] }
const people = record({}, { read: IDs, edit: IDs })
const days = { type: 'integer', minimum: 0, maximum: 10_000, nullable: true }
const articleForm = record<SaveArticleRequest>(
  { title: text(10_000), text: text(longestText), quorlID: id },
  {
    tags: text(5000),
    category: idOrNothing,
    lang: textOrNull(50),
    langGroup: idOrNothing,
    notify: { type: 'array', items: { enum: ['creater', 'editors', 'everyone', 'individualSelection'] }, maxItems: 4 },
    recipients: IDs,
    groupRecipients: IDs,
    base: record({}, { read: bases, edit: bases }),
    userRights: people,
    groupRights: people,
    ticket: textOrNull(200),
    reviewInterval: days,
    versionDeletionDays: days,
    comments: textOrNull(5000),
    templateID: idOrNothing,
    type: textOrNull(20),
    newVersion: single,
    isDraft: single,
    editVersion: id,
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
  addChosen(db, 'articlePeople', { articleID, action }, quorlID, people)
}

/** Writes articles, and what templates and drafts of articles hold. */
export function saveArticles(app: FastifyInstance) {
  const { db } = app

  function save(request: FastifyRequest<Body>, quorlID: number, former?: ArticleRow): SaveArticleAnswer {
    const { body } = request
    const { userID } = sessionOf(request)
    const session = body.ticket ? savedSession(db, body.ticket, userID) : undefined
    const base = versionRow(db, former?.pendingID ?? former?.currentID ?? null)
    const hasFiles = session
      ? sessionFiles(db, session).length > 0
      : !!former && !!base && !!findPool(db, articlePlace(former), partOf(base))
    const fields = wrongFields(body, hasFiles)
    if (fields.length) {
      return { success: false, error: 'validationFailure', dataValidation: { fields } } as SaveArticleAnswer
    }

    // Nobody turns an article that others read into a draft of her own.
    const isTemplate = former ? !!former.isTemplate : body.type === 'TEMPLATE'
    const categoryID = categoryFor(request, quorlID, isTemplate, former)
    const now = unixNow()
    const title = body.title.trim()
    const reviewInterval = body.reviewInterval || null
    const choosesReaders = mayChooseReaders(request, quorlID, former)
    const row = {
      categoryID,
      lang: knownLanguage(db, quorlID, body.lang ?? former?.lang),
      ...(choosesReaders && { readBase: body.base?.read ?? 5, editBase: body.base?.edit ?? 5 }),
      notify: JSON.stringify([...new Set(body.notify ?? [])]),
      ...(reviewInterval !== (former?.reviewInterval ?? null) && {
        reviewInterval,
        ...nextReview(reviewInterval, now),
      }),
      versionDeletionDays: body.versionDeletionDays || null,
      lastChange: now,
    }
    const content: Text = { title, text: cleanHtml(body.text), tags: body.tags ?? '', comments: body.comments || null }
    const author = { userID, ticket: body.ticket, hash: null }

    return db.transaction(() => {
      if (former) noteEdit(request, articlePlace(former))
      const templateID = Number(body.templateID) || null
      const ID =
        former?.ID ??
        addArticle(db, { ...row, title, quorlID, templateID, isTemplate: isTemplate ? 1 : 0, createrID: userID })
      if (!former && !isTemplate) rememberUse(db, userID, templateID ?? 0)
      if (former) db.update('articles', ID, row)
      if (choosesReaders) {
        for (const right of ['read', 'edit'] as const) {
          const isNamed = (body.base?.[right] ?? 5) !== 5
          const people = isNamed ? { user: body.userRights?.[right], group: body.groupRights?.[right] } : {}
          writePeople(db, { ID, quorlID }, right, people)
        }
      }
      writePeople(db, { ID, quorlID }, 'notify', { user: body.recipients, group: body.groupRecipients })
      if (body.langGroup && !isTemplate) joinGroup(request, articleRow(db, ID)!, body.langGroup)
      writeText(db, articleRow(db, ID)!, content, author, hasValue(body.newVersion))
      const article = articleRow(db, ID)!
      if (!former) readEntry(db, articlePlace(article), userID)
      markVersionRead(db, article, userID)
      endDraft(request, !former)
      const version = editVersion(db, articlePlace(article))
      return { success: true, article: articleRecord(db, article, userID), editVersion: version }
    })
  }

  /** Whoever may not choose readers leaves them as they are; new articles of hers are for all whom the category lets. */
  function mayChooseReaders(request: FastifyRequest<Body>, quorlID: number, former?: ArticleRow): boolean {
    const { userID } = sessionOf(request)
    if (former) return articleRights(partIn(db, former, userID)).administrate
    const mayChoose = (['private', 'administrate'] as const).some(right =>
      hasRight(db, userID, quorlID, 'handbook', right),
    )
    const { read = 5, edit = 5 } = request.body.base ?? {}
    if (!mayChoose && (read !== 5 || edit !== 5)) throw new Refusal(403, 'You are not allowed to do this.')
    return mayChoose
  }

  function categoryFor(
    request: FastifyRequest<Body>,
    quorlID: number,
    isTemplate: boolean,
    former?: ArticleRow,
  ): number {
    const wish = Number(request.body.category) || former?.categoryID
    const category = wish ? categoryRow(db, wish) : rootOf(db, quorlID)
    if (category?.quorlID !== quorlID) throw new Refusal(400, 'This category does not exist any more')
    const isMoved = category.ID !== former?.categoryID
    if (!isTemplate && isMoved && !writesInCategory(db, category.ID, sessionOf(request).userID)) {
      throw new Refusal(403, 'You may not write in this category.')
    }
    return category.ID
  }

  const options = { bodyLimit: 2 * longestText, schema: { body: articleForm } }
  app.post('/article/create', options, request => {
    const { quorlID, type, isDraft } = request.body
    // Its category says who writes an article, and drafts are nobody else's business.
    const isForOthers = type === 'TEMPLATE' && !hasValue(isDraft)
    return save(
      request,
      isForOthers ? requireRight(request, quorlID, 'handbook', 'write') : requireArea(request, quorlID, 'noHandbook'),
    )
  })
  app.post<Body & { Params: { ID: Id } }>('/article/change/:ID', options, request => {
    const entry = openEntry(request, { kind: 'article', ID: Number(request.params.ID), dayID: 0 })
    if (!entry.rights(sessionOf(request).userID).edit) throw new Refusal(403, 'You are not allowed to do this.')
    return save(request, entry.quorlID, articleRow(db, entry.ID)!)
  })
}
