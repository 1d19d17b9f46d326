import { quorls } from '@/core/org/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import { threadOf } from '@/entries/comments/commentRows.ts'
import type { MessengerInformation } from '@api/entries/comments.ts'
import type { PostRecord } from '@api/posts/posts.ts'

/** Returns the chat with the guest, if the handover has one. */
export function guestChat({ type, quorlID, commentPool, messengerInformation }: PostRecord) {
  const thread = threadOf(commentPool, 'BOT')
  if (type !== 'BOT' || !thread) return undefined
  // All guests of a hotel share the ID of one user.
  const { facebookUser: guestID, facebookHotelUser } = quorls.get()?.[quorlID] ?? {}
  const messages = Object.values(thread.comments)
  // Messages that haven't reached the guest don't count as an answer.
  const deliveredMessages = messages.filter(({ ID }) => !messengerInformation?.commentStatus?.[ID]?.error)
  const newestMessage = deliveredMessages.toSorted((a, b) => Number(a.ID) - Number(b.ID)).at(-1)
  const isGuestWaiting = sameId(newestMessage?.createrID || null, guestID)
  const info: MessengerInformation = {
    ...messengerInformation,
    botUserID: guestID,
    facebookHotelUser,
    // Without the messenger module, the chat can be read, but not answered.
    deactivateCommentBox: messengerInformation?.deactivateCommentBox || !membership.hasProduct('facebookBot', quorlID),
  }
  return {
    info,
    count: messages.length,
    /** Since when the guest has been waiting for an answer. Undefined if the hotel wrote last. */
    waitsSince: isGuestWaiting ? newestMessage?.createTime : undefined,
  }
}

export type GuestChat = NonNullable<ReturnType<typeof guestChat>>
