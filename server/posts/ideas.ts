import { ideaColors, ideaStateText } from '../../api/posts/ideas.ts'
import type { PdfPart } from '../core/documents/pdf.ts'
import { stepsOf } from './ideaSteps.ts'
import type { PostDescription } from './postDescription.ts'
import { optionsOf } from './rows.ts'

const [initialStatus] = ideaColors
const statusSql = `coalesce(options ->> 'currentStatus', '${initialStatus}')`

export const ideas: PostDescription = {
  kind: 'idea',
  sorts: {
    lastAction: 'lastAction DESC',
    state: `instr('${ideaColors.join(' ')}', ${statusSql}), lastAction DESC`,
    chronologically: 'createTime DESC',
    comments: `(SELECT count(*) FROM commentThreads JOIN comments ON threadID = commentThreads.ID
      WHERE commentThreads.kind = posts.kind AND entryID = posts.ID) DESC`,
  },
  filters: {
    state: `${statusSql} = $state`,
    categoryID: "options ->> 'categoryID' = CAST($categoryID AS INTEGER)",
    isForAll: 'readPublic = 2',
  },
  role: ({ userID, roles, firstReadTime }) => ({
    recipientType: 'projectUser',
    recipientID: userID,
    roles: roles.join(' '),
    readTime: firstReadTime,
  }),
  fields: post => {
    const { currentStatus = initialStatus, categoryID } = optionsOf(post)
    return { currentStatus, categoryID }
  },
  details(db, post) {
    const [last, ...earlier] = stepsOf(db, post)
    // The app doesn't show this reason, since no user has written it.
    const { reason, createTime } = last ?? { reason: 'initial status', createTime: post.createTime }
    return { status: { reason, createTime }, statusHistory: last ? [last, ...earlier] : [] }
  },
  pdfParts(db, post, { texts, formatterFor }) {
    const steps = stepsOf(db, post)
    const formatter = formatterFor(steps.map(({ createrID }) => createrID))
    return steps.flatMap(({ status, reason, createrID, createTime }): PdfPart[] => [
      { text: ideaStateText(status, texts), style: 'heading' },
      { text: [formatter.person(createrID), formatter.time(createTime)].join(', '), style: 'quiet' },
      { html: reason },
    ])
  },
}
