import { quorls } from '@/core/house/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import { threadOf } from '@/entries/comments/commentRows.ts'
import type { MessengerInformation } from '@api/entries/comments.ts'
import type { PostRecord } from '@api/posts/posts.ts'

/** The conversation with the guest that a handover is about; most are about none. */
export function guestChat({ type, quorlID, commentPool, messengerInformation }: PostRecord) {
  const thread = threadOf(commentPool, 'BOT')
  if (type !== 'BOT' || !thread) return undefined
  const { facebookUser, facebookHotelUser } = quorls.get()?.[quorlID] ?? {}
  const comments = Object.values(thread.comments)
  // What never reached the guest is no answer.
  const heard = comments.filter(({ ID }) => !messengerInformation?.commentStatus?.[ID]?.error)
  const newest = heard.toSorted((a, b) => Number(a.ID) - Number(b.ID)).at(-1)
  const info: MessengerInformation = {
    ...messengerInformation,
    botUserID: facebookUser,
    facebookHotelUser,
    // Without the messenger the conversation can be read, but not answered.
    deactivateCommentBox: messengerInformation?.deactivateCommentBox || !membership.hasProduct('facebookBot', quorlID),
  }
  return {
    info,
    count: comments.length,
    /** Since when the guest waits; nothing while the last word is the hotel's. */
    waitsSince: sameId(newest?.createrID || null, facebookUser) ? newest?.createTime : undefined,
  }
}

export type GuestChat = NonNullable<ReturnType<typeof guestChat>>
