/*
 * Generates bulk handbook articles in memory and writes them with two bulk inserts. It takes the
 * hotel with the lowest ID, then its subcategories and some of its members, so all of these must
 * exist before it runs. IDs are computed ahead from the highest ones in both tables, which lets an
 * article name its current version before that version is stored.
 */
import { titleSortKey } from '../../../api/texts/words.ts'
import type { Database } from '../../core/data/database.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { insertAll, type Row } from '../bulk.ts'
import { createRandom } from '../random.ts'

const things = ['Coffee machine', 'Ice machine', 'Sauna', 'Dishwasher', 'Tumble dryer', 'Projector', 'Barrier', 'Safe']
const words = ['How to clean it', 'How to switch it off', 'What it costs', 'Who repairs it', 'What the lamps mean']
const sentence = 'Read this once before you begin, and ask somebody when you are not sure. '

/** Adds thousands of articles to the first hotel, for benchmarks. */
export function fillManyArticles(db: Database, count = 5000) {
  const random = createRandom(31)
  const { ID: quorlID, language } = db.get<{ ID: number; language: string }>(
    'SELECT ID, language FROM quorls ORDER BY ID LIMIT 1',
  )!
  // Root nodes have no parent and are left out, so articles land only in categories below a root.
  const categories = db.all<{ ID: number }>(
    "SELECT ID FROM treeNodes WHERE tree = 'handbookCats' AND quorlID = ? AND parentID IS NOT NULL",
    quorlID,
  )
  const writers = db.all<{ userID: number }>('SELECT userID FROM memberships WHERE quorlID = ? LIMIT 40', quorlID)
  // An empty table gives 0, so numbering starts at 1. The table name becomes part of the SQL text,
  // so pass only constants.
  const lastOf = (table: string) => db.get<{ ID: number }>(`SELECT coalesce(max(ID), 0) AS ID FROM ${table}`)!.ID
  const [lastArticle, lastVersion] = [lastOf('articles'), lastOf('articleVersions')]
  const now = unixNow()

  const articles: Row[] = []
  const versions: Row[] = []
  for (let number = 1; number <= count; number++) {
    const title = `${random.pick(things)} ${number}: ${random.pick(words)}`
    const createrID = random.pick(writers).userID
    const createTime = now - (30 + random.below(2000)) * secondsPerDay
    const articleID = lastArticle + number
    // Each article has two versions. The second one is the current one.
    const secondVersionID = lastVersion + 2 * number
    articles.push({
      ID: articleID,
      quorlID,
      categoryID: random.pick(categories).ID,
      title,
      words: titleSortKey(title),
      isPublished: 1,
      currentID: secondVersionID,
      lang: language,
      readBase: 5,
      editBase: 5,
      notify: '[]',
      createrID,
      createTime,
      lastChange: createTime + 10 * secondsPerDay,
    })
    // With lastVersion 100, article 3 has secondVersionID 106, and its versions get the IDs 105
    // and 106. The second is dated 10 days after the first, the same moment as the article's
    // lastChange.
    for (const version of [1, 2]) {
      versions.push({
        articleID,
        approval: 'approved',
        createrID,
        tags: '',
        title,
        ID: secondVersionID - 2 + version,
        version,
        subversion: 0,
        createTime: createTime + (version - 1) * 10 * secondsPerDay,
        text: `<p>${sentence.repeat(5 * version + random.below(20))}</p>`,
      })
    }
  }
  insertAll(db, 'articles', articles)
  insertAll(db, 'articleVersions', versions)
}
