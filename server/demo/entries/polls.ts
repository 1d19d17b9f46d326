import { day } from '../../core/time/time.ts'
import type { Stage } from '../stage.ts'

export interface DemoPoll {
  title: string
  text?: string
  /** By its text, the first names of those who chose it. */
  answers: Record<string, string>
  /** How many one may choose; 0 for any number. */
  choice?: number
  isAnonymous?: boolean
  /** From today on. */
  daysLeft?: number
}

/** Asks the readers of a post, some of whom have voted already. */
export function fillPoll(stage: Stage, post: { ID: number; createrID: number; createTime: number }, poll: DemoPoll) {
  const { db, now } = stage
  const { title, text = '', answers, choice = 1, isAnonymous, daysLeft } = poll
  const pollID = db.insert('polls', {
    postID: post.ID,
    title,
    text,
    choice,
    isAnonymous: isAnonymous ? 1 : 0,
    deadline: daysLeft === undefined ? null : now + daysLeft * day,
    isForChosen: 0,
    createrID: post.createrID,
    createTime: post.createTime,
  })
  for (const [answer, names] of Object.entries(answers)) {
    const answerID = db.insert('pollAnswers', { pollID, text: answer })
    for (const { ID } of stage.crowd(names)) {
      db.run('INSERT INTO pollVotes VALUES (?, ?, ?, ?)', pollID, answerID, ID, post.createTime + 3600 + ID * 60)
    }
  }
}
