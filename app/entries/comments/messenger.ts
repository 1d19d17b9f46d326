import { people } from '@/core/people/people.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { CommentRecord, MessengerInformation } from '@api/entries/comments.ts'

export type { MessengerInformation }

export interface Author {
  name: string
  image?: string
  isGuest?: boolean
}

/** The author of a chat message: the guest, the hotel's page, or a user on its behalf. */
export function chatAuthor({ createrID }: CommentRecord, info: MessengerInformation): Author {
  const { hotelName = '', hotelPic, userPicture, botUserID, facebookHotelUser } = info
  if (sameId(createrID || null, botUserID)) {
    return { name: info.userName ?? '', image: userPicture, isGuest: true }
  }
  if (sameId(createrID || null, facebookHotelUser)) {
    return { name: lang.t('%hotel, via Facebook Messenger', 'comments', { '%hotel': hotelName }), image: hotelPic }
  }
  return { name: `${people.fromName(createrID || null)} · ${hotelName}`, image: hotelPic }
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
