import { ajax } from '@/core/requests/ajax.ts'
import { pendingChanges, type PendingFiles } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { plainText, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import {
  maxReaders,
  type CannotReadAnswer,
  type CommentAnswer,
  type CommentRecord,
  type CommentSubject,
} from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/org/entryTypes.ts'
import { postFormats, type PostKind, type PostPath } from '@api/posts/posts.ts'
import { uploads, type UploadOptions } from '../uploads/uploads.ts'
import { unsentText } from '../unsent/unsentText.ts'

const taskFiles = 'tasks/attachement'
/** The entries of `commentKinds` for news, handovers and other posts. */
const posts = (Object.keys(postFormats) as PostKind[]).map(kind => {
  const { path } = postFormats[kind]
  return [path, { files: `${path}/attachement`, exclusionState: areas[kind].lock }] as const
})

/**
 * Kinds of comments, by the first segment of their API paths. `files` is the path for uploads, and `exclusionState` is
 * the membership state that excludes users from mentions.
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
  /** ID of the comment that is edited. */
  commentID?: Id
  /** ID of the comment to which this is a reply. */
  reply?: Id
  ticket?: string
}

/**
 * Converts a sent comment to the record that is shown until the entry is reloaded. `accepted` contains the fields from
 * the response, and `previous` is the comment before it was edited.
 */
export function toCommentRecord(
  { text, contentType, threadID, reply }: CommentRequest,
  accepted: NonNullable<CommentAnswer['comment']>,
  previous?: CommentRecord,
  attachements = previous?.attachements ?? [],
): CommentRecord {
  const newComment = {
    threadID: threadID ?? 0,
    createrID: user.get()?.ID ?? false,
    headline: '',
    createTime: Date.now() / 1000,
    isReplyTo: reply,
  } as const
  // An edit changes only the content: the author, for example, stays the same.
  return { ...newComment, ...previous, text, contentType, attachements, ...accepted }
}

/** Actions on the comments of one entry, or on the chat with the guest whom it concerns. */
function getApi(kind: CommentKind, subject: CommentSubject, isChat = false, entryName?: string) {
  const change = (action: string, fields: object = {}) =>
    ajax(`${kind}/comments/${action}`).change<CommentAnswer>({ ...subject, ...fields })

  const entry = subject.taskID ? `${subject.taskID}-${subject.dayID}` : subject.subjectID
  // Separate drafts: what staff write about a guest must never end up in the chat with that guest.
  const name = `comment_${kind}_${entry}${isChat ? '_chat' : ''}`
  const savePath = `${kind}/comments/saveComment`

  return {
    /** Key of the entry's queued comments and drafts. */
    name,
    /**
     * Resolves with undefined if the comment is queued: it is sent later, even if the app was closed. Until then, its
     * author sees the text and the number of files.
     */
    send(request: CommentRequest, fileCount: number, files?: PendingFiles) {
      const textPreview = isChat ? request.text : plainText(request.text)
      const filePreview = fileCount ? `${lang.t('Attachments', 'attachments')} (${fileCount})` : ''
      const preview = [textPreview, filePreview].filter(Boolean).join(' – ')
      return pendingChanges.addAndWait<CommentAnswer>({
        path: request.commentID ? savePath : `${kind}/comments/create`,
        body: { ...subject, ...request },
        title: lang.labelled(lang.t('Comment', 'comments'), preview),
        entryName,
        about: name,
        files,
      })
    },
    /** Returns the latest text of a comment, even if its author's last change is still queued. */
    latestText({ ID, text }: CommentRecord): string {
      const queuedEdits = pendingChanges.pending
        .filter(({ path }) => path === savePath)
        .map(({ body }) => body as CommentRequest)
      const latestEdit = queuedEdits.findLast(({ commentID }) => sameId(commentID, ID))
      return latestEdit?.text ?? text
    },
    deleteComment: (comment: CommentRecord) => change('delete', { id: comment.ID }),
    /** Returns those of the users who have no access, so a mention wouldn't notify them. */
    async cannotRead(people: Id[]): Promise<Id[]> {
      const body = { ...subject, userIDs: people.slice(0, maxReaders) }
      const { userIDs } = await ajax(`${kind}/comments/cannotRead`, { quiet: true }).post<CannotReadAnswer>(body)
      return userIDs
    },
    openComments: () => change('open'),
    closeComments: () => change('close'),
    /** Returns the upload session of a new or edited comment. `earlierSession` restores one. */
    fetchUploadApi(comment?: CommentRecord, earlierSession?: UploadOptions) {
      const commentIDs = comment && { commentID: comment.ID, poolId: comment.attachementPoolID }
      const options = earlierSession ?? { uploaded: comment?.attachements }
      return uploads.getApi(commentKinds[kind].files, { ...subject, ...commentIDs }, options)
    },
    /** Returns the draft of a comment on this device. Replies and edited comments have their own drafts. */
    draftOf({ reply, edited }: { reply?: Id; edited?: Id }) {
      // An edited reply has both IDs.
      if (edited) return unsentText(`${name}_edit${edited}`)
      if (reply) return unsentText(`${name}_reply${reply}`)
      return unsentText(name)
    },
  }
}

export type CommentApi = ReturnType<typeof getApi>

export const commentsApi = { getApi }
