import { secondsPerDay } from '../../core/time/time.ts'
import type { DemoContext } from '../demoContext.ts'

export interface DemoPoll {
  title: string
  text?: string
  /** First names of the voters, by the text of the answer. */
  answers: Record<string, string>
  /** How many answers each user can select; 0 for any number. */
  choice?: number
  isAnonymous?: boolean
  daysLeft?: number
}

/** Adds a poll to a post, with some votes. */
export function fillPoll(
  context: DemoContext,
  post: { ID: number; createrID: number; createTime: number },
  poll: DemoPoll,
) {
  const { db, now } = context
  const { title, text = '', answers, choice = 1, isAnonymous, daysLeft } = poll
  const pollID = db.insert('polls', {
    postID: post.ID,
    title,
    text,
    choice,
    isAnonymous: isAnonymous ? 1 : 0,
    deadline: daysLeft === undefined ? null : now + daysLeft * secondsPerDay,
    isForChosen: 0,
    createrID: post.createrID,
    createTime: post.createTime,
  })
  for (const [answer, names] of Object.entries(answers)) {
    const answerID = db.insert('pollAnswers', { pollID, text: answer })
    for (const { ID } of context.peopleNamed(names)) {
      db.run('INSERT INTO pollVotes VALUES (?, ?, ?, ?)', pollID, answerID, ID, post.createTime + 3600 + ID * 60)
    }
  }
}
