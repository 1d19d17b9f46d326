import { personalLog } from '@/core/waiting/personalLog.ts'
import { noLocalAnswers, type AnswerLog } from './answerLog.ts'
import { pendingFiles } from './keptFiles.ts'

/** Answers of the current user that the server has not confirmed yet. */
export const deviceLog = personalLog(
  'checklistAnswers',
  noLocalAnswers,
  pendingFiles.neededBy(({ waiting, held, refused, explaining }: AnswerLog) =>
    [...waiting, ...held, ...refused, explaining].flatMap(answer => answer?.files ?? []),
  ),
)
