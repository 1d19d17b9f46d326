import { user } from '../session/user.ts'
import { agoInWords, getDateTimeText, type Time } from './dateTexts.ts'

/**
 * Returns how long ago something happened, such as "5 minutes ago", or the date if the user has chosen to see dates
 * everywhere.
 */
export const timeAgo = (time: Time, now?: number): string =>
  user.get()?.forceDateForTimeago ? getDateTimeText(time) : agoInWords(time, now)
