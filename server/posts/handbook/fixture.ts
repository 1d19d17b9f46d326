import type { ArticleAnswer, SaveArticleRequest } from '../../../api/posts/articles.ts'
import { addNode } from '../../core/org/trees.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { openHotel } from '../../testing/fixture.ts'
import { updateCategoryRights } from './categoryTree.ts'

export const [ann, ben, cem, dora, eli, fay] = [1, 2, 3, 4, 5, 6]

/**
 * Ben and Eli approve articles about fire. Dora writes, Fay reads, Ann is the administrator, and Cem works in another
 * hotel.
 */
export async function openHandbook() {
  const hotel = await openHotel()
  const { db } = hotel.app
  db.run(
    "INSERT INTO users (ID, login, name, homequorlID, lastChange) VALUES (5, 'eli', 'Eli', 1, 1), (6, 'fay', 'Fay', 1, 1)",
  )
  db.run('INSERT INTO memberships (quorlID, userID) VALUES (1, 5), (1, 6)')
  db.run("INSERT INTO groups (ID, quorlID, name) VALUES (9, 1, 'Writers')")
  for (const userID of [ben, dora]) db.run('INSERT INTO groupMembers (groupID, userID) VALUES (9, ?)', userID)
  grantAccess(db, 1, 9, { handbook: ['write', 'private'] })

  const node = (quorlID: number, parentID: number | null, name: string, fields = {}) =>
    addNode(db, { tree: 'handbookCats', quorlID, parentID, name, fields, createTime: 1 })
  const root = node(1, null, 'Seaview')
  const park = node(2, null, 'Park')
  const fire = node(1, root, 'Fire', { approvalPermission: { user: [ben, eli], group: [] }, approveCount: 2 })
  const kitchen = node(1, root, 'Kitchen')
  const staff = node(1, root, 'Staff', { readPermission: { user: [dora], group: [] } })
  for (const quorlID of [1, 2]) updateCategoryRights(db, quorlID)

  const headers = new Map<number, ReturnType<typeof hotel.enter>>()
  const headersOf = (who: number) => headers.get(who) ?? headers.set(who, hotel.enter(who)).get(who)!
  const call = async (who: number, path: string, body: object = {}) => {
    const answer = await hotel.post(`/${path}`, body, headersOf(who))
    return String(answer.headers['content-type']).includes('json') ? answer.json() : answer.body
  }
  const get = async (who: number, path: string) => (await hotel.get(`/${path}`, headersOf(who))).json()

  const form = (title: string, fields: Partial<SaveArticleRequest> = {}): SaveArticleRequest => ({
    title,
    text: `<p>${title}</p>`,
    tags: '',
    quorlID: 1,
    notify: ['creater'],
    notifyChoice: null,
    base: { read: 5, edit: 5 },
    userRights: {},
    groupRights: {},
    reviewInterval: null,
    versionDeletionDays: null,
    comments: null,
    ...fields,
  })
  return {
    ...hotel,
    categories: { root, park, fire, kitchen, staff },
    call,
    get,
    form,
    /** Creates an article, and returns its ID. */
    write: async (who: number, title: string, fields?: Partial<SaveArticleRequest>): Promise<number> => {
      const { article, error } = await call(who, 'article/create', form(title, fields))
      if (!article) throw new Error(error)
      return article.ID
    },
    change: (who: number, ID: number, title: string, fields?: Partial<SaveArticleRequest>) =>
      call(who, `article/change/${ID}`, form(title, { newVersion: true, ...fields })),
    read: (who: number, ID: number): Promise<ArticleAnswer> => get(who, `article.json/${ID}`),
  }
}
