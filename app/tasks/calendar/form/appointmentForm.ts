import type { TagInputItem } from '@/core/recipients.ts'
import { daysFollowDeadline, noRepeat, type RepeatChoice } from '@/entries/repeats/repeatRule.ts'
import { wantedTimes, type AppointmentTimes } from './appointmentTimes.ts'

/** What the form of an appointment holds. */
export interface AppointmentForm {
  headline: string
  /** Markup. */
  body: string
  /** As text; nothing until one is chosen. */
  calendarID: string | null
  /** In unix seconds. An all-day appointment is on the days that this device's calendar shows then. */
  startTime: number | null
  endTime: number | null
  allDay: boolean
  repeat: RepeatChoice
  recipientList: TagInputItem[]
  /** Everybody in the hotel is invited. */
  toAll: boolean
  /** People are asked whether they come. */
  participation: boolean
  /** Whether everybody may read it; nothing while that is open. */
  public: boolean | null
  recipientEdit: boolean
  location: TagInputItem[]
  tags: TagInputItem[]
  /** "no" or minutes before the start. */
  remindRecipients: string
  remindCreater: string
  remindSubscriber: string
  /** Comes along with entries from elsewhere. */
  finishType: string
  notificationConfig: Record<string, boolean>
  sendCreateNotification: boolean
  newCreater: TagInputItem[]
}

export const usualNotices: AppointmentForm['notificationConfig'] = {
  commentCreater: true,
  commentSubscriber: false,
  commentRecipient: true,
  // Whoever writes it knows that it is there.
  createCreater: false,
  createSubscriber: false,
  createRecipient: true,
}

export const newAppointmentForm = (times: AppointmentTimes = wantedTimes({})): AppointmentForm => ({
  headline: '',
  body: '',
  calendarID: null,
  ...times,
  repeat: daysFollowDeadline(noRepeat(), times.startTime),
  recipientList: [],
  toAll: false,
  participation: false,
  public: true,
  recipientEdit: false,
  location: [],
  tags: [],
  remindRecipients: '0',
  remindCreater: '0',
  remindSubscriber: 'no',
  finishType: 'all',
  notificationConfig: { ...usualNotices },
  sendCreateNotification: true,
  newCreater: [],
})
