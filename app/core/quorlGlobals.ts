import type { QuorlGlobalsAnswer, QuorlGlobalsRecord } from '@api/directory.ts'
import { shallowRef, type ShallowRef } from 'vue'
import { ajax } from './ajax.ts'
import { DeferredWithUpdate, type UpdatePromise } from './DeferredWithUpdate.ts'
import { loginStore } from './loginStore.ts'

export interface GlobalsHolder {
  quorl?: QuorlGlobalsRecord
  /** Reads the settings again from the server. */
  refresh(): Promise<void>
}

const current = shallowRef(loginStore.getItem<QuorlGlobalsRecord>('quorl') ?? undefined)

/** The settings of the quorl that the app runs for: its words, colour, language and date format. */
export const currentGlobals: Readonly<ShallowRef<QuorlGlobalsRecord | undefined>> = current

const deferred = DeferredWithUpdate.defer<GlobalsHolder>()
let asked = false

function take(answer: QuorlGlobalsAnswer | undefined) {
  const quorl = answer?.quorl
  // An answer without settings is a refusal; the former ones hold on.
  if (quorl) {
    loginStore.setItem('quorl', quorl, true)
    const image = quorl.image && `${quorl.image}?&v=${quorl.lastChange ?? ''}`
    current.value = { ...quorl, image }
  }
  deferred.resolve({ quorl: current.value, refresh })
  deferred.promise.isResolved = true
}

async function refresh() {
  const answer = await ajax('quorl/current.json').get<QuorlGlobalsAnswer>()
  if (answer.success) take(answer)
}

/**
 * Read at the first call; answers again for every refresh.
 * Without a connection it goes on with what the device knows, so that nobody waits for ever.
 */
export function quorlGlobals(): UpdatePromise<GlobalsHolder> {
  if (!asked) {
    asked = true
    const stored = loginStore.getItem<QuorlGlobalsRecord>('quorl')
    if (stored) take({ quorl: stored })
    ajax('quorl/current.json')
      .get<QuorlGlobalsAnswer>()
      .then(take, () => stored ?? take(undefined))
  }
  return deferred.promise
}
