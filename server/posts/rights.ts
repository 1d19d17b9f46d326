import { hasValue } from '../../api/common.ts'
import { areaInfo } from '../../api/org/entryTypes.ts'
import { postFormats, type PostKind, type PostRight, type SavePostRequest } from '../../api/posts/posts.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import {
  isAdminSql,
  hasRight,
  isAdmin,
  areaAccessSql,
  isInternalSql,
  requireArea,
  requireRight,
} from '../core/org/rights.ts'
import { mayEditContent, mayUseContentSql } from '../entries/templates/rights.ts'
import type { PostHeader } from './rows.ts'

/**
 * SQL condition: the post names the user or one of their groups. These are two subqueries, because each uses an index.
 * A combined one would read all members of each group.
 */
const isNamedSql = (person: string, as = 'true') => `(
  EXISTS (SELECT 1 FROM postRecipients WHERE postID = posts.ID AND groupID IS NULL AND userID = ${person} AND ${as})
  OR EXISTS (
    SELECT 1 FROM postRecipients WHERE postID = posts.ID AND ${as}
      AND groupID IN (SELECT groupID FROM groupMembers WHERE groupMembers.userID = ${person})))`

const locks = (Object.keys(postFormats) as PostKind[]).map(kind => `WHEN '${kind}' THEN '${areaInfo(kind).lock}'`)
const isMemberSql = (person: string) =>
  areaAccessSql('posts.quorlID', `CASE posts.kind ${locks.join(' ')} END`).replaceAll('?1', person)

/**
 * SQL condition: the post is for everybody, and the user is internal. External users can only read posts that name
 * them.
 */
const isForAllSql = (person: string) =>
  `(readPublic = 2 AND ${isInternalSql('posts.quorlID').replaceAll('?1', person)})`

/** SQL condition: the post is addressed to this user. A post without recipients is addressed to all who may read it. */
export const isAddressedToSql = (person: string) => `(${isMemberSql(person)} AND (
  ${isForAllSql(person)} AND NOT EXISTS (SELECT 1 FROM postRecipients WHERE postID = posts.ID AND isReader = 0)
  OR ${isNamedSql(person, 'isReader = 0')}))`

const isOwnerSql = `(createrID = $reader OR ${isAdminSql('posts.quorlID').replaceAll('?1', '$reader')})`

/** SQL condition: user $reader may read a row of `posts`. */
export const mayReadPostSql = `(
  ${isMemberSql('$reader')} AND CASE
    WHEN isTemplate THEN createrID = $reader OR ${mayUseContentSql('posts.kind', 'posts.ID').replaceAll('?1', '$reader')}
    WHEN createTime > unixepoch() THEN ${isOwnerSql}
    ELSE ${isForAllSql('$reader')} OR ${isOwnerSql} OR ${isNamedSql('$reader')}
  END)`

export const isAddressedTo = (db: Database, { ID }: Pick<PostHeader, 'ID'>, userID: number): boolean =>
  db.find(`SELECT 1 FROM posts WHERE ID = $ID AND ${isAddressedToSql('$userID')}`, { ID, userID }).length > 0

type Written = { Body: Pick<SavePostRequest, 'quorlID' | 'type' | 'isDraft'> }

/**
 * Returns the hotel's ID, or throws if the user may not create a post of this kind there. Drafts don't need the right
 * to write: nobody else reads them, and users who may only edit the posts of others need them, too.
 */
export function requireWriter(request: FastifyRequest<Written>, kind: PostKind): number {
  const { quorlID, type, isDraft } = request.body
  const { rights, lock } = areaInfo(kind)
  const isOwnDraft = type === 'TEMPLATE' && hasValue(isDraft)
  return isOwnDraft ? requireArea(request, quorlID, lock!) : requireRight(request, quorlID, rights[0]!, 'write')
}

/** A user's relation to a post. */
export interface PostRelation {
  isCreater: boolean
  isAdmin: boolean
  isRecipient: boolean
  /** May write posts of this kind. */
  canWrite: boolean
  /** May schedule posts for later. */
  canSchedule: boolean
  /** May set the status of ideas. */
  canSetStatus: boolean
  /** Whether the post is the content of a template that the user may edit. */
  canEditTemplate: boolean
}

export function relationTo(db: Database, post: PostHeader, userID: number): PostRelation {
  const { ID, kind, quorlID, createrID } = post
  const module = areaInfo(kind).rights[0]!
  return {
    isCreater: createrID === userID,
    isAdmin: isAdmin(db, userID, quorlID),
    canSetStatus: kind === 'idea' && hasRight(db, userID, quorlID, 'ideaCategory', 'write'),
    // Recipients of a template get the posts that are created from it, not the template itself.
    isRecipient: !post.isTemplate && isAddressedTo(db, post, userID),
    canWrite: hasRight(db, userID, quorlID, module, 'write'),
    canSchedule: hasRight(db, userID, quorlID, module, 'prepare'),
    canEditTemplate: !!post.isTemplate && mayEditContent(db, userID, kind, ID),
  }
}

/** Returns what a user may do with a post, besides reading it. */
export function postRights(
  { recipientEdit }: Pick<PostHeader, 'recipientEdit'>,
  relation: PostRelation,
): Record<PostRight, boolean> {
  const isManager = relation.isCreater || relation.isAdmin
  const mayCorrect = !!recipientEdit && relation.isRecipient
  const mayPublish = isManager || relation.canEditTemplate || (mayCorrect && relation.canWrite)
  return {
    comment: true,
    edit: mayPublish || mayCorrect,
    delete: isManager,
    close: mayPublish,
    ignore: true,
    extract: true,
    prepare: relation.canSchedule,
    state: relation.canSetStatus,
  }
}

export const rightsOn = (db: Database, post: PostHeader, userID: number) =>
  postRights(post, relationTo(db, post, userID))
