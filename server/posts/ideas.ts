import { ideaColors, ideaStateText } from '../../api/posts/ideas.ts'
import type { PdfPart } from '../core/paper/pdf.ts'
import { stepsOf } from './ideaSteps.ts'
import type { PostDescription } from './postDescription.ts'
import { optionsOf } from './rows.ts'

const [first] = ideaColors
const status = `coalesce(options ->> 'currentStatus', '${first}')`

export const ideas: PostDescription = {
  kind: 'idea',
  sorts: {
    lastAction: 'lastAction DESC',
    state: `instr('${ideaColors.join(' ')}', ${status}), lastAction DESC`,
    chronologically: 'createTime DESC',
    comments: `(SELECT count(*) FROM commentThreads JOIN comments ON threadID = commentThreads.ID
      WHERE commentThreads.kind = posts.kind AND entryID = posts.ID) DESC`,
  },
  filters: {
    state: `${status} = $state`,
    categoryID: "options ->> 'categoryID' = CAST($categoryID AS INTEGER)",
    isForAll: 'readPublic = 2',
  },
  role: ({ userID, words, firstReadTime }) => ({
    recipientType: 'projectUser',
    recipientID: userID,
    roles: words.join(' '),
    readTime: firstReadTime,
  }),
  fields: post => {
    const { currentStatus = first, categoryID } = optionsOf(post)
    return { currentStatus, categoryID }
  },
  details(db, post) {
    const [last, ...earlier] = stepsOf(db, post)
    // The app leaves out this reason, which nobody has written.
    const { reason, createTime } = last ?? { reason: 'initial status', createTime: post.createTime }
    return { status: { reason, createTime }, statusHistory: last ? [last, ...earlier] : [] }
  },
  paper(db, post, { texts, namesFor }) {
    const steps = stepsOf(db, post)
    const names = namesFor(steps.map(({ createrID }) => createrID))
    return steps.flatMap(({ status, reason, createrID, createTime }): PdfPart[] => [
      { text: ideaStateText(status, texts), style: 'heading' },
      { text: [names.person(createrID), names.time(createTime)].join(', '), style: 'quiet' },
      { html: reason },
    ])
  },
}
