import { localStorageCache } from '@/core/localStorageCache.ts'
import type { Id } from '@api/common.ts'
import type { Answers } from './stepFields.ts'
import type { Step } from './steps.ts'

interface Given {
  answers: Partial<Answers>
  agb: Record<string, boolean>
  acceptpa: Record<string, boolean>
}

const key = 'firstSteps'
const secrets = ['new1', 'new2', 'old', 'pwd1', 'pwd2']
const nameOf = ({ kind, quorlID = '' }: Step) => `${kind}${quorlID}`

/** What a person has answered lies on the device until all of it is sent, so that a reload leads on from there. */
export function keptAnswers(userID: Id) {
  const store = localStorageCache(String(userID))
  const kept = store.getItem<Given & { taken: string[] }>(key)
  const taken = new Set(kept?.taken)

  return {
    answers: kept?.answers,
    agb: kept?.agb,
    acceptpa: kept?.acceptpa,
    /** The first step that she hasn't taken yet: there may be new ones since. */
    firstOpen(steps: Step[]): number {
      const open = steps.findIndex(step => !taken.has(nameOf(step)))
      return open < 0 ? steps.length - 1 : open
    },
    keep(step: Step, { answers, agb, acceptpa }: Given) {
      taken.add(nameOf(step))
      const plain = Object.fromEntries(Object.entries(answers).filter(([name]) => !secrets.includes(name)))
      store.setItem(key, { answers: plain, agb, acceptpa, taken: [...taken] }, true)
    },
    forget: () => store.removeItem(key),
  }
}
