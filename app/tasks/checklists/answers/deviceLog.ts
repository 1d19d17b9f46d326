import { personalLog } from '@/core/waiting/personalLog.ts'
import { emptyLog, type AnswerLog } from './answerLog.ts'
import { keptFiles } from './keptFiles.ts'

/** The answers of whoever is signed in that the server doesn't have yet. */
export const deviceLog = personalLog(
  'checklistAnswers',
  emptyLog,
  keptFiles.neededBy(({ waiting, held, refused, explaining }: AnswerLog) =>
    [...waiting, ...held, ...refused, explaining].flatMap(one => one?.files ?? []),
  ),
)
