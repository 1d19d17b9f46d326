/*
 * Writes a few short picture posts into the demo database, together with their files, reactions,
 * comments and activity. The list at the top is relative data: ages in hours and people by first
 * name. The function turns each item into a stored row first, because the later steps need the
 * entry built from that row. One creation time, worked out once per item, is shared by the row,
 * the files, the comments and the activity, so that they agree with each other.
 */
import { secondsPerHour } from '../../core/time/time.ts'
import { setReaderFlag } from '../../entries/readers.ts'
import { momentEntry, momentRow } from '../../posts/moments/momentKind.ts'
import { fillComments, fillReactions, type DemoComment, type DemoReactions } from './comments.ts'
import type { DemoContext } from '../demoContext.ts'

interface DemoMoment {
  /**
   * First name of the author. It has to be one that `personNamed` can resolve, since its `ID` is
   * read without a check.
   */
  by: string
  /**
   * Age in hours before now. The stored time can differ, because it goes through `timeAgo` with
   * the timezone of the hotel and is then capped at one hour ago.
   */
  hoursAgo: number
  text: string
  /**
   * File names, handed over in this order. Without any, an empty array is used.
   */
  files?: string[]
  /**
   * First names separated by spaces, under the name of the reaction, such as `love: 'Rosa Lan
   * Katarzyna'`.
   */
  reactions?: DemoReactions
  /**
   * Their `hoursLater` can be a fraction: 0.4 is 24 minutes.
   */
  comments?: DemoComment[]
}

/**
 * Newest first, with ages of 3, 27 and 74 hours. `fillMoments` relies on this order when it walks
 * through the list backwards, so a new item belongs at the place that fits its age.
 */
const moments: DemoMoment[] = [
  {
    by: 'Marco',
    hoursAgo: 3,
    text: '<p>Four tiers, no accident. Whoever passes the kitchen gets a slice. #wedding #cake</p>',
    files: ['cake.jpg', 'winter garden.jpg', 'chair in the bar.jpg', 'pool.jpg', 'umbrellas.jpg'],
    reactions: { love: 'Rosa Lan Katarzyna', like: 'Karim Maya' },
    comments: [
      { by: 'Lan', hoursLater: 0.4, text: '<p>Is there one without nuts?</p>' },
      { by: 'Marco', hoursLater: 0.6, text: '<p>The small one on the left.</p>' },
    ],
  },
  {
    by: 'Karim',
    hoursAgo: 27,
    text: '<p>Lift 2 runs again, and it no longer squeaks.</p>',
    files: ['lift buttons.jpg'],
    reactions: { like: 'Rosa Maya Ionuț Fatou' },
  },
  {
    by: 'Maya',
    hoursAgo: 74,
    text: '<p>The best view of our house is from the pier, after the late shift. #seaview</p>',
    files: ['seaview from the pier.jpg', 'old photo of the hotel.jpg'],
    reactions: { love: 'Marco Katarzyna' },
  },
]

/** Adds the moments of the first hotel. */
export function fillMoments(context: DemoContext) {
  const { db, now, personNamed } = context
  // The row with the lowest ID counts as the first hotel. At least one row must exist before this
  // runs, because there is no fallback for an empty table. The timezone is read along with it, as
  // the times below depend on it.
  const { ID: quorlID, timezone } = db.get<{ ID: number; timezone: string }>(
    'SELECT ID, timezone FROM quorls ORDER BY ID LIMIT 1',
  )!
  // Goes from the oldest to the newest, so rows are inserted in the order of their ages: 74, 27,
  // then 3 hours. `toReversed` returns a copy; `reverse` would turn the shared array itself
  // around, and a second call would then insert in the opposite order.
  for (const { by, hoursAgo, text, files = [], reactions, comments } of moments.toReversed()) {
    // The smaller value is the earlier time, so no moment is younger than one hour. If `timeAgo`
    // gave a time ten minutes ago, the moment would still be stored as one hour old. That leaves
    // room for the comments at 0.4 and 0.6 hours to lie in the past.
    const createTime = Math.min(now - secondsPerHour, context.timeAgo(hoursAgo, timezone))
    const ID = db.insert('moments', { quorlID, text, createrID: personNamed(by).ID, createTime })
    // Reads the new row back, so the entry is built from what the database holds and not from the
    // literal. All the steps below work on this entry and therefore have to come after the insert.
    const entry = momentEntry(db, momentRow(db, ID)!)
    context.addFiles(entry, '', files, by, createTime)
    // Set for the author only; the people who react or comment get no flag here.
    setReaderFlag(db, entry, personNamed(by).ID, 'isObserver', true)
    fillReactions(context, entry, 0, reactions)
    // The age is calculated back from `createTime` instead of passing on the number from the list,
    // since the timezone and the cap may have moved it. If 3 hours in the list became 3.5, the
    // comments are placed against 3.5. `comments` is undefined for the moments that have none.
    fillComments(context, { entry, hoursAgo: (now - createTime) / secondsPerHour, timezone }, comments)
    // Carries the time of the moment and not the time of filling, so the activity is as old as the
    // moment it belongs to.
    context.addActivity(entry, { by, action: 'create', text: '', time: createTime, to: [] })
  }
}
