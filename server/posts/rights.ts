import { hasValue } from '../../api/common.ts'
import { areaInfo } from '../../api/house/entryTypes.ts'
import { postWords, type PostKind, type PostRight, type SavePostRequest } from '../../api/posts/posts.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { adminOf, hasRight, isAdmin, isLetIn, isOfHouse, requireArea, requireRight } from '../core/house/rights.ts'
import { mayEditContent, mayUseContent } from '../entries/templates/rights.ts'
import type { PostHead } from './rows.ts'

/** Two questions, each of which an index answers: together they would read all members of a group for each of them. */
const isNamed = (person: string, as = 'true') => `(
  EXISTS (SELECT 1 FROM postRecipients WHERE postID = posts.ID AND groupID IS NULL AND userID = ${person} AND ${as})
  OR EXISTS (
    SELECT 1 FROM postRecipients WHERE postID = posts.ID AND ${as}
      AND groupID IN (SELECT groupID FROM groupMembers WHERE groupMembers.userID = ${person})))`

const locks = (Object.keys(postWords) as PostKind[]).map(kind => `WHEN '${kind}' THEN '${areaInfo(kind).lock}'`)
const isMember = (person: string) =>
  isLetIn('posts.quorlID', `CASE posts.kind ${locks.join(' ')} END`).replaceAll('?1', person)

/** What is for everybody is for the house. Whoever is from outside has to be named. */
const isForAll = (person: string) => `(readPublic = 2 AND ${isOfHouse('posts.quorlID').replaceAll('?1', person)})`

/** SQL that tells whether a post is addressed to this person: what names nobody is for everybody who may read it. */
export const reaches = (person: string) => `(${isMember(person)} AND (
  ${isForAll(person)} AND NOT EXISTS (SELECT 1 FROM postRecipients WHERE postID = posts.ID AND isReader = 0)
  OR ${isNamed(person, 'isReader = 0')}))`

const answersForIt = `(createrID = $reader OR ${adminOf('posts.quorlID').replaceAll('?1', '$reader')})`

/** SQL that tells whether person $reader may read a row of `posts`. */
export const mayReadPost = `(
  ${isMember('$reader')} AND CASE
    WHEN isTemplate THEN createrID = $reader OR ${mayUseContent('posts.kind', 'posts.ID').replaceAll('?1', '$reader')}
    WHEN createTime > unixepoch() THEN ${answersForIt}
    ELSE ${isForAll('$reader')} OR ${answersForIt} OR ${isNamed('$reader')}
  END)`

export const isAddressedTo = (db: Database, { ID }: Pick<PostHead, 'ID'>, userID: number): boolean =>
  db.find(`SELECT 1 FROM posts WHERE ID = $ID AND ${reaches('$userID')}`, { ID, userID }).length > 0

type Written = { Body: Pick<SavePostRequest, 'quorlID' | 'type' | 'isDraft'> }

/**
 * Refuses whoever may not write something new there. Whom an entry names as its editor needs no right to write, and drafts
 * are nobody else's business. Gives the quorl's id.
 */
export function requireWriter(request: FastifyRequest<Written>, kind: PostKind): number {
  const { quorlID, type, isDraft } = request.body
  const { rights, lock } = areaInfo(kind)
  const isOwnDraft = type === 'TEMPLATE' && hasValue(isDraft)
  return isOwnDraft ? requireArea(request, quorlID, lock!) : requireRight(request, quorlID, rights[0]!, 'write')
}

/** What somebody is to a post. */
export interface PostPart {
  isCreater: boolean
  isAdmin: boolean
  isRecipient: boolean
  /** Writes posts of this kind herself. */
  writes: boolean
  /** May have posts published later. */
  prepares: boolean
  /** Says what becomes of ideas. */
  decides: boolean
  /** Looks after the template that the post holds. */
  editsTemplate: boolean
}

export function partIn(db: Database, post: PostHead, userID: number): PostPart {
  const { ID, kind, quorlID, createrID } = post
  const module = areaInfo(kind).rights[0]!
  return {
    isCreater: createrID === userID,
    isAdmin: isAdmin(db, userID, quorlID),
    decides: kind === 'idea' && hasRight(db, userID, quorlID, 'ideaCategory', 'write'),
    // Those whom a template names get what is made from it.
    isRecipient: !post.isTemplate && isAddressedTo(db, post, userID),
    writes: hasRight(db, userID, quorlID, module, 'write'),
    prepares: hasRight(db, userID, quorlID, module, 'prepare'),
    editsTemplate: !!post.isTemplate && mayEditContent(db, userID, kind, ID),
  }
}

/** What a reader may do beyond reading. */
export function postRights(
  { recipientEdit }: Pick<PostHead, 'recipientEdit'>,
  part: PostPart,
): Record<PostRight, boolean> {
  const answersForIt = part.isCreater || part.isAdmin
  const mends = !!recipientEdit && part.isRecipient
  const publishes = answersForIt || part.editsTemplate || (mends && part.writes)
  return {
    comment: true,
    edit: publishes || mends,
    delete: answersForIt,
    close: publishes,
    ignore: true,
    extract: true,
    prepare: part.prepares,
    state: part.decides,
  }
}

export const rightsOn = (db: Database, post: PostHead, userID: number) => postRights(post, partIn(db, post, userID))
