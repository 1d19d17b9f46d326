import { ajax } from '@/core/requests/ajax.ts'
import { waitingChanges, type WaitingFiles } from '@/core/waiting/waitingChanges.ts'
import { user } from '@/core/session/user.ts'
import { plainText, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import {
  mostReaders,
  type CannotReadAnswer,
  type CommentAnswer,
  type CommentRecord,
  type CommentSubject,
} from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/house/entryTypes.ts'
import { postWords, type PostKind, type PostPath } from '@api/posts/posts.ts'
import { uploads, type UploadOptions } from '../uploads/uploads.ts'
import { unsentText } from '../unsent/unsentText.ts'

const taskFiles = 'tasks/attachement'
const posts = (Object.keys(postWords) as PostKind[]).map(kind => {
  const { path } = postWords[kind]
  return [path, { files: `${path}/attachement`, exclusionState: areas[kind].lock }] as const
})

/**
 * By the first word of their paths: where the files of comments go, and which state of membership keeps people out, so
 * that nobody mentions them.
 */
export const commentKinds = {
  tasks2: { files: taskFiles, exclusionState: areas.task.lock },
  calendar: { files: taskFiles, exclusionState: areas.calendar.lock },
  housekeeping: { files: taskFiles, exclusionState: undefined },
  moments: { files: 'moments/attachement', exclusionState: areas.moment.lock },
  ...(Object.fromEntries(posts) as Record<PostPath, (typeof posts)[number][1]>),
}

export type CommentKind = keyof typeof commentKinds

export interface CommentRequest {
  text: string
  contentType: 'text/html' | 'text/plain'
  threadID: Id | null
  /** The comment that is changed. */
  commentID?: Id
  /** The comment that is answered. */
  reply?: Id
  ticket?: string
}

/** As the server has taken it: so it shows until the entry is read anew. `known` is what it was before it was changed. */
export const asSent = (
  { text, contentType, threadID, reply }: CommentRequest,
  taken: NonNullable<CommentAnswer['comment']>,
  known?: CommentRecord,
  attachements = known?.attachements ?? [],
): CommentRecord => ({
  threadID: threadID ?? 0,
  createrID: user.get()?.ID ?? false,
  headline: '',
  createTime: Date.now() / 1000,
  isReplyTo: reply,
  ...known,
  text,
  contentType,
  attachements,
  ...taken,
})

/** What can be done with the comments of one entry, or with the chat with the guest whom it is about. */
function getApi(kind: CommentKind, subject: CommentSubject, isChat = false) {
  const change = (action: string, fields: object = {}) =>
    ajax(`${kind}/comments/${action}`).change<CommentAnswer>({ ...subject, ...fields })

  const entry = subject.taskID ? `${subject.taskID}-${subject.dayID}` : subject.subjectID
  // What is written to colleagues about a guest must never stand in her chat.
  const name = `comment_${kind}_${entry}${isChat ? '_chat' : ''}`
  const savePath = `${kind}/comments/saveComment`

  return {
    /** Under this name comments wait for a connection. */
    name,
    /**
     * Gives nothing where it has to wait: it goes out by itself, also when the app has ended. Until then its author sees
     * her words, and how many files it has.
     */
    send(request: CommentRequest, fileCount: number, files?: WaitingFiles) {
      const words = isChat ? request.text : plainText(request.text)
      const attachments = fileCount && `${lang.t('Attachments', 'attachments')} (${fileCount})`
      return waitingChanges.ask<CommentAnswer>({
        path: request.commentID ? savePath : `${kind}/comments/create`,
        body: { ...subject, ...request },
        title: lang.labelled(lang.t('Comment', 'comments'), [words, attachments].filter(Boolean).join(' – ')),
        about: name,
        ...(files && { files }),
      })
    },
    /** As its author has left it last, also where that still waits for a connection. */
    latestText({ ID, text }: CommentRecord): string {
      const changes = waitingChanges.waiting.filter(one => one.path === savePath).map(one => one.body as CommentRequest)
      return changes.findLast(({ commentID }) => sameId(commentID, ID))?.text ?? text
    },
    deleteComment: (comment: CommentRecord) => change('delete', { id: comment.ID }),
    /** Those of these people who would never hear that they are mentioned. */
    async cannotRead(people: Id[]): Promise<Id[]> {
      const body = { ...subject, userIDs: people.slice(0, mostReaders) }
      const { userIDs } = await ajax(`${kind}/comments/cannotRead`, { quiet: true }).post<CannotReadAnswer>(body)
      return userIDs
    },
    openComments: () => change('open'),
    closeComments: () => change('close'),
    /** For the files of a new comment, or of one that is changed; `kept` goes on with a session that was left. */
    fetchUploadApi(comment?: CommentRecord, kept?: UploadOptions) {
      const place = comment && { commentID: comment.ID, poolId: comment.attachementPoolID }
      return uploads.getApi(
        commentKinds[kind].files,
        { ...subject, ...place },
        kept ?? { uploaded: comment?.attachements },
      )
    },
    /** Names the entry on this device; answers and changes each have their own place. */
    draftOf({ reply, edited }: { reply?: Id; edited?: Id }) {
      const place = edited ? `_edit${edited}` : reply ? `_reply${reply}` : ''
      return unsentText(name + place)
    },
  }
}

export type CommentApi = ReturnType<typeof getApi>

export const commentsApi = { getApi }
