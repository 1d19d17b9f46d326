import type { PostEnd, PostKind } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'

export interface PostRow {
  ID: number
  kind: PostKind
  quorlID: number
  title: string
  text: string
  readPublic: 0 | 1 | 2
  recipientEdit: 0 | 1
  tags: string
  isTemplate: 0 | 1
  isDraft: 0 | 1
  templateID: number | null
  createrID: number
  createTime: number
  lastAction: number
  isTold: 0 | 1
  endTime: number | null
  options: string
}

/** Fields of a post that are stored together as JSON, because no list is sorted by them. */
export interface PostOptions {
  deactivate?: PostEnd
  deactivateActivity?: number
  /** In days. */
  deactivateTime?: number
  /** Hash of the form that created the post. */
  form?: string
  [ownField: string]: unknown
}

/** A post without its text, which can be very long. */
export type PostHeader = Omit<PostRow, 'text'>

const headColumns: (keyof PostHeader)[] = [
  'ID',
  'kind',
  'quorlID',
  'title',
  'readPublic',
  'recipientEdit',
  'tags',
  'isTemplate',
  'isDraft',
  'templateID',
  'createrID',
  'createTime',
  'lastAction',
  'isTold',
  'endTime',
  'options',
]

export const postHead = (db: Database, ID: number) =>
  db.get<PostHeader>(`SELECT ${headColumns.join(', ')} FROM posts WHERE ID = ?`, ID)

/** Loads a post for a list, with only the beginning of its text. */
export const postInList = (db: Database, ID: number) =>
  db.get<PostRow>(`SELECT ${headColumns.join(', ')}, substr(text, 1, 50000) AS text FROM posts WHERE ID = ?`, ID)

export const postRow = (db: Database, ID: number) => db.get<PostRow>('SELECT * FROM posts WHERE ID = ?', ID)

export const optionsOf = ({ options }: Pick<PostRow, 'options'>): PostOptions => JSON.parse(options)

export interface RecipientRow {
  userID: number | null
  groupID: number | null
  isReader: 0 | 1
}

export const recipientRows = (db: Database, postID: number) =>
  db.all<RecipientRow>('SELECT userID, groupID, isReader FROM postRecipients WHERE postID = ?', postID)
