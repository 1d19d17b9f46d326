import type { SeriesKind } from '../series/seriesKind.ts'
import { reserveIDs } from './reserveIDs.ts'
import type { AppointmentOccurrence } from './rows.ts'
import { momentsOn, timesOf, type Moments, type Times } from './times.ts'
import { renewVersion } from './versions.ts'

interface AppointmentSeriesTypes {
  row: AppointmentOccurrence
  times: Times
  moments: Moments
}

export const appointmentSeriesKind: SeriesKind<AppointmentSeriesTypes> = {
  name: 'calendar',
  entries: 'appointments',
  versions: 'appointmentVersions',
  days: 'appointmentDays',
  moment: 'begins',
  isOpen: 'TRUE',
  isFixed: 'begins <= unixepoch()',
  hasResponses: `(
    EXISTS (SELECT 1 FROM appointmentAnswers AS answer
      WHERE answer.eventID = appointmentDays.eventID AND state != 'pending')
    OR EXISTS (SELECT 1 FROM commentThreads
      WHERE kind = 'calendar' AND entryID = appointmentDays.taskID AND commentThreads.dayID = appointmentDays.dayID))`,
  // Create the occurrences of a series two years ahead, since hotels plan the next two seasons.
  horizon: (today, firstDay) => Math.max(today, firstDay) + 2 * 366,
  maxPastDays: 366,
  momentsOn,
  timesOf,
  // The app recognizes all-day appointments by their equal start and end.
  span: ({ startTime, endTime, isAllDay }) => ({ start: startTime, end: isAllDay ? startTime : endTime }),

  addDays(db, { ID: taskID, quorlID, isTemplate }, occurrences) {
    let eventID = reserveIDs(db, 'taskDays', occurrences.length)
    for (const occurrence of occurrences) {
      db.insert('appointmentDays', { ...occurrence, eventID, taskID, quorlID, isTemplate })
      eventID++
    }
  },

  mergeVersion: renewVersion,
}
