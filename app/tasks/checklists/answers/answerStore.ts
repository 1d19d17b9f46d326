import { createUserStore } from '@/core/offline/userStore.ts'
import { noLocalAnswers, type LocalAnswers } from './localAnswers.ts'
import { answerFiles } from './answerFiles.ts'

/** Answers of the current user that the server has not confirmed yet. */
export const answerStore = createUserStore(
  'checklistAnswers',
  noLocalAnswers,
  answerFiles.cleanUpHooks(({ waiting, held, refused, explaining }: LocalAnswers) =>
    [...waiting, ...held, ...refused, explaining].flatMap(answer => answer?.files ?? []),
  ),
)
