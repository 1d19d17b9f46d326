import { createUserStore } from '@/core/waiting/personalLog.ts'
import { noLocalAnswers, type LocalAnswers } from './answerLog.ts'
import { pendingFiles } from './keptFiles.ts'

/** Answers of the current user that the server has not confirmed yet. */
export const answerStore = createUserStore(
  'checklistAnswers',
  noLocalAnswers,
  pendingFiles.neededBy(({ waiting, held, refused, explaining }: LocalAnswers) =>
    [...waiting, ...held, ...refused, explaining].flatMap(answer => answer?.files ?? []),
  ),
)
