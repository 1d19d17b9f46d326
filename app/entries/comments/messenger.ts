import { serverAddress } from '@/core/ajax.ts'
import { people } from '@/core/people.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { CommentRecord, DeliveryStatus } from '@api/comments.ts'
import type { Id } from '@api/common.ts'

/** The chat with a guest, as the handover carries it. */
export interface MessengerInformation {
  /** Of the business's own page in the messenger. */
  hotelPic?: string
  hotelName?: string
  userPicture?: string
  userName?: string
  commentStatus?: Record<string, DeliveryStatus>
  /** Nothing can be sent now. */
  deactivateCommentBox?: boolean
  deactivationReason?: string
  /** Under these people's ids the messages of the guest, and those written on the business's page, are kept. */
  botUserID?: Id
  facebookHotelUser?: Id
}

export interface Author {
  name: string
  picture?: string
  isGuest?: boolean
}

/** Who speaks in a chat: the guest, the business's page, or somebody for it. */
export function chatAuthor({ createrID }: CommentRecord, info: MessengerInformation): Author {
  const { hotelName = '', hotelPic, userPicture, botUserID, facebookHotelUser } = info
  if (sameId(createrID || null, botUserID)) {
    const picture = userPicture?.startsWith('/uploads/') ? serverAddress(userPicture) : userPicture
    return { name: info.userName ?? '', picture, isGuest: true }
  }
  if (sameId(createrID || null, facebookHotelUser)) {
    return { name: `${hotelName} ${lang.t('via facebook messenger', 'comments')}`, picture: hotelPic }
  }
  return { name: `${people.fromName(createrID || null)} ${lang.t('for', 'comments')} ${hotelName}`, picture: hotelPic }
}

export function deactivationText(reason: string | undefined): string {
  if (!reason) return ''
  return reason === 'missing_page_messaging_subscriptions'
    ? lang.t(
        'The last message of the guest is too long ago. Due to facebook policies it is currently not possible to answer. Please contact the guest directly on facebook.',
        'comments',
      )
    : lang.t('Outgoing comments are currently disabled. Please contact our support.', 'comments')
}
