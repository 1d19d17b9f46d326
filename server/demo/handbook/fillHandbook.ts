import type { RecipientsJson } from '../../../api/common.ts'
import { titleSortKey } from '../../../api/texts/words.ts'
import type { Database } from '../../core/data/database.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { notify } from '../../entries/notifications/notify.ts'
import { markEntryRead } from '../../entries/readers.ts'
import { articleEntry } from '../../posts/handbook/articleKind.ts'
import { updateCategoryRights } from '../../posts/handbook/categoryTree.ts'
import { approversOf, readersOf } from '../../posts/handbook/rights.ts'
import { articleRow, partOf, versionRow, type ArticleRow } from '../../posts/handbook/rows.ts'
import type { DemoContext } from '../demoContext.ts'
import type { DemoArticle, DemoRules } from './demoArticle.ts'
import { englishArticles, englishRules } from './english.ts'
import { fillArticleTemplates } from './templates.ts'
import { germanArticles, germanRules } from './german.ts'

interface Quorl {
  ID: number
  timezone: string
  language: string
}

/** Adds the handbooks of the first two hotels, each in its own language. */
export function fillHandbook(context: DemoContext) {
  const quorls = context.db.all<Quorl>('SELECT ID, timezone, language FROM quorls ORDER BY ID LIMIT 2')
  const books = [
    { rules: englishRules, articles: englishArticles },
    { rules: germanRules, articles: germanArticles },
  ]
  for (const [index, quorl] of quorls.entries()) {
    const { rules, articles } = books[index]!
    setRules(context, quorl.ID, rules)
    for (const article of articles) addArticle(context, quorl, article)
  }
  fillArticleTemplates(context)
}

/** Sets who may read, edit and approve the articles of some categories. */
function setRules({ db, personNamed, isPerson }: DemoContext, quorlID: number, rules: DemoRules) {
  const groupNamed = (name: string) =>
    db.get<{ ID: number }>('SELECT ID FROM groups WHERE quorlID = ? AND name = ?', quorlID, name)!.ID
  /** Finds users by their first names, and groups by their names. */
  function findRecipients(names: string[] | undefined): RecipientsJson | null {
    if (!names) return null
    return {
      user: names.filter(isPerson).map(name => personNamed(name).ID),
      group: names.filter(name => !isPerson(name)).map(groupNamed),
    }
  }
  for (const [name, { read, edit, approve, approveCount = 1 }] of Object.entries(rules)) {
    const fields = {
      readPermission: findRecipients(read),
      editPermission: findRecipients(edit),
      approvalPermission: findRecipients(approve),
      approveCount: approve ? approveCount : null,
    }
    db.update('treeNodes', categoryNamed(db, quorlID, name), { fields: JSON.stringify(fields) })
  }
  updateCategoryRights(db, quorlID)
}

function categoryNamed(db: Database, quorlID: number, name: string): number {
  const category = db.get<{ ID: number }>(
    "SELECT ID FROM treeNodes WHERE tree = 'handbookCats' AND quorlID = ? AND name = ? ORDER BY ID",
    quorlID,
    name,
  )
  if (!category) throw new Error(`The handbook of the demo has no category ${name}`)
  return category.ID
}

function addArticle(context: DemoContext, { ID: quorlID, timezone, language }: Quorl, article: DemoArticle) {
  const { db, now, personNamed } = context
  // `former` has the previous versions, and `next` one that isn't approved yet.
  const { former = [], next, translates, tags = '', reviewInterval = null } = article
  const timeOf = ({ daysAgo }: { daysAgo: number }) => context.timeAgo(daysAgo * 24, timezone)
  const approvedVersions = [...former, article]
  const firstVersion = approvedVersions[0]!
  const createTime = timeOf(firstVersion)
  const lastChange = timeOf(article)
  const ID = db.insert('articles', {
    quorlID,
    categoryID: categoryNamed(db, quorlID, article.category),
    title: article.title,
    words: titleSortKey(article.title),
    isPublished: 1,
    lang: translates?.lang ?? language,
    langGroup: translates ? groupOf(db, quorlID, translates.title) : 0,
    readBase: 5,
    editBase: 5,
    notify: JSON.stringify(['creater', 'editors']),
    reviewInterval,
    reviewTime: reviewInterval && lastChange + reviewInterval * secondsPerDay,
    createrID: personNamed(firstVersion.by).ID,
    createTime,
    lastChange,
  } satisfies Partial<ArticleRow>)

  const entry = articleEntry(db, articleRow(db, ID)!)
  function addVersion(
    version: (typeof approvedVersions)[number],
    number: number,
    approval: 'approved' | 'pending' | 'declined',
    feedback?: object,
  ): number {
    const versionID = db.insert('articleVersions', {
      articleID: ID,
      version: number,
      subversion: 0,
      approval,
      createrID: personNamed(version.by).ID,
      createTime: timeOf(version),
      feedback: feedback ? JSON.stringify(feedback) : null,
      comments: version.comments ?? null,
      tags,
      title: version.title ?? article.title,
      text: version.text,
    })
    context.addFiles(entry, partOf({ ID: versionID }), article.files ?? [], version.by, timeOf(version))
    return versionID
  }
  const versionIDs = approvedVersions.map((version, index) => addVersion(version, index + 1, 'approved'))
  db.update('articles', ID, { currentID: versionIDs.at(-1)! })
  addReaders(context, articleRow(db, ID)!, approvedVersions.length, lastChange)
  for (const version of approvedVersions) {
    const action = version === firstVersion ? 'create' : 'edit'
    context.addActivity(entry, { by: version.by, action, text: version.text, time: timeOf(version), to: [] })
  }
  if (!next) return

  const { declined } = next
  const nextNumber = approvedVersions.length + 1
  if (declined) {
    const feedback = { createrID: personNamed(declined.by).ID, createTime: now - secondsPerDay, text: declined.text }
    const pendingID = addVersion(next, nextNumber, 'declined', feedback)
    db.update('articles', ID, { pendingID })
  } else {
    const pendingID = addVersion(next, nextNumber, 'pending')
    db.update('articles', ID, { pendingID })
    notifyApprovers(context, articleRow(db, ID)!, next.by)
  }
}

/**
 * Makes an article the original of its translations, and returns the ID of their group, which is the ID of the article.
 */
function groupOf(db: Database, quorlID: number, title: string): number {
  const { ID } = db.get<{ ID: number }>('SELECT ID FROM articles WHERE quorlID = ? AND title = ?', quorlID, title)!
  db.update('articles', ID, { langGroup: ID })
  return ID
}

function notifyApprovers({ db, personNamed }: DemoContext, article: ArticleRow, authorName: string) {
  const { createTime: time } = versionRow(db, article.pendingID)!
  const event = {
    entry: articleEntry(db, article),
    action: 'submit',
    userID: personNamed(authorName).ID,
    time,
  } as const
  notify(db, event, approversOf(db, article).named)
}

/** Marks an article as read by most colleagues. For demo logins, the articles of the last three weeks stay unread. */
function addReaders({ db, now }: DemoContext, article: ArticleRow, version: number, lastChange: number) {
  const age = now - lastChange
  db.run(
    `INSERT INTO versionReaders (articleID, version, userID, readTime)
     SELECT ?1, ?2, ID, CAST(?3 + ?4 * (1 + ID % 7) / 9 AS INTEGER) FROM users
     WHERE ID IN (SELECT value FROM json_each(?5)) AND iif(isDemo, ?6 AND NOT isNew, (ID * 7 + ?1 * 5) % 10 < 7)`,
    article.ID,
    version,
    lastChange,
    Math.min(age, 20 * secondsPerDay),
    JSON.stringify(readersOf(db, article)),
    age > 21 * secondsPerDay ? 1 : 0,
  )
  markEntryRead(db, { kind: 'article', ID: article.ID, dayID: 0 }, article.createrID)
}
