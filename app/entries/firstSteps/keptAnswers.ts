import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Id } from '@api/common.ts'
import type { Answers } from './stepFields.ts'
import type { Step } from './steps.ts'

interface Given {
  answers: Partial<Answers>
  agb: Record<string, boolean>
  acceptpa: Record<string, boolean>
}

const key = 'firstSteps'
/** Later the same questions may be about other terms: she may have answered these on another device. */
const goodFor = 3_600_000
const secrets = ['new1', 'new2', 'old', 'pwd1', 'pwd2']
const nameOf = ({ kind, quorlID = '' }: Step) => `${kind}${quorlID}`

/** What a person has answered lies on the device until all of it is sent, so that a reload leads on from there. */
export function keptAnswers(userID: Id) {
  const store = localStorageCache(String(userID))
  const stored = store.getItem<Given & { taken: string[]; time: number }>(key)
  const kept = stored && Date.now() - stored.time < goodFor ? stored : undefined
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
      store.setItem(key, { answers: plain, agb, acceptpa, taken: [...taken], time: Date.now() }, true)
    },
    forget: () => store.removeItem(key),
  }
}
