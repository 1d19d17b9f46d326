import { ideaColors } from '../../api/posts.ts'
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
  filters: { state: `${status} = $state` },
  role: ({ userID, words, firstReadTime }) => ({
    recipientType: 'projectUser',
    recipientID: userID,
    roles: words.join(' '),
    readTime: firstReadTime,
  }),
  usualAudience: 2,
  fields: post => {
    const { currentStatus = first, categoryID } = optionsOf(post)
    return { currentStatus, categoryID }
  },
}
