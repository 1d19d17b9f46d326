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
  const recent = stored && Date.now() - stored.time < maxAgeMs ? stored : undefined
  const completedSteps = new Set(recent?.taken)

  return {
    answers: recent?.answers,
    agb: recent?.agb,
    acceptpa: recent?.acceptpa,
    /** The first unanswered step. Steps may have been added since the answers were stored. */
    firstUnanswered(steps: Step[]): number {
      const open = steps.findIndex(step => !completedSteps.has(nameOf(step)))
      return open < 0 ? steps.length - 1 : open
    },
    save(step: Step, { answers, agb, acceptpa }: AnswersToStore) {
      completedSteps.add(nameOf(step))
      const plain = Object.fromEntries(Object.entries(answers).filter(([name]) => !secrets.includes(name)))
      store.setItem(key, { answers: plain, agb, acceptpa, taken: [...completedSteps], time: Date.now() }, true)
    },
    forget: () => store.removeItem(key),
  }
}
