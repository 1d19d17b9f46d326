import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Id } from '@api/common.ts'
import type { Answers } from './stepFields.ts'
import type { Step } from './steps.ts'

interface AnswersToStore {
  answers: Partial<Answers>
  agb: Record<string, boolean>
  acceptpa: Record<string, boolean>
}

const key = 'firstSteps'
/**
 * Stored answers expire after this time. Later, the same questions may be about other terms, or may have been answered
 * on another device.
 */
const maxAgeMs = 3_600_000
const secrets = ['new1', 'new2', 'old', 'pwd1', 'pwd2']
const nameOf = ({ kind, quorlID = '' }: Step) => `${kind}${quorlID}`

/** Stores the answers on this device until all are sent, so that a reload continues at the same step. */
export function storedAnswers(userID: Id) {
  const store = localStorageCache(String(userID))
  const stored = store.getItem<AnswersToStore & { taken: string[]; time: number }>(key)
  const isRecent = stored && Date.now() - stored.time < maxAgeMs
  const recentAnswers = isRecent ? stored : undefined
  const completedSteps = new Set(recentAnswers?.taken)

  return {
    answers: recentAnswers?.answers,
    agb: recentAnswers?.agb,
    acceptpa: recentAnswers?.acceptpa,
    /** Returns the index of the first unanswered step. Steps may have been added since the answers were stored. */
    firstUnanswered(steps: Step[]): number {
      const index = steps.findIndex(step => !completedSteps.has(nameOf(step)))
      // If the remaining steps were completed on another device, repeat the last one, since it sends the answers.
      return index < 0 ? steps.length - 1 : index
    },
    /** Stores the answers after a step, without passwords and PINs. */
    save(step: Step, { answers, agb, acceptpa }: AnswersToStore) {
      completedSteps.add(nameOf(step))
      const storableAnswers = Object.entries(answers).filter(([name]) => !secrets.includes(name))
      const taken = [...completedSteps]
      const time = Date.now()
      store.setProtectedItem(key, { answers: Object.fromEntries(storableAnswers), agb, acceptpa, taken, time })
    },
    forget: () => store.removeItem(key),
  }
}
