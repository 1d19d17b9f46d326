import type { Answer } from '@api/common.ts'
import { shallowRef } from 'vue'
import { events } from '../events.ts'
import { loginProcess } from './loginProcess.ts'
import { ajax } from './ajax.ts'
import { follow } from './follow.ts'
import { whenOnlineAgain } from './network.ts'

export interface CachedResource<T> {
  /** What is known so far. Whoever reads it sets off the loading and is drawn again when it arrives. */
  readonly value: T | undefined
  /** Whether the last attempt failed; what is known stays. */
  readonly failed: boolean
  /** Settles with the first answer, or fails with it. */
  ready(): Promise<T>
  /** The same with something that may be newer than what the device has stored: then it is read again. */
  readyWith(holds: (known: T) => unknown): Promise<T>
  /** What the server says now, or why it can't be asked; several calls at once send one request. */
  fresh(): Promise<T>
  /** The same for whoever can go on with what is known. */
  refresh(): Promise<void>
}

/**
 * Server data that the whole session shares: loaded once, at first use, from the device and then fresh, and read again
 * when the server names it stale. It ends with the page, as every session does.
 */
export function cachedResource<A extends Answer, T>(path: string, staleName: string, read: (answer: A) => T) {
  const known = shallowRef<T>()
  const failed = shallowRef(false)
  let loading: Promise<T> | undefined
  let refreshing: Promise<T> | undefined

  function take(answer: A): T {
    failed.value = false
    return (known.value = read(answer))
  }
  const miss = () => void (failed.value = true)

  async function load(): Promise<T> {
    await loginProcess
    events.on('cacheUpdated', ({ data }) => {
      // Her hotels and rights decide what there is for her in each answer.
      if (!data.names.includes(staleName) && !data.names.includes('rights')) return
      // What is under way may have been read before it changed.
      void Promise.allSettled([refreshing]).then(resource.refresh)
    })
    const asked = ajax(path).getc<A>()
    await follow(asked, take, miss)
    return asked.then(() => known.value!)
  }

  const resource: CachedResource<T> = {
    get value() {
      resource.ready().catch(() => undefined)
      return known.value
    },
    get failed() {
      return failed.value
    },
    ready: () =>
      (loading ??= load().catch(failure => {
        miss()
        // The next one who asks tries again.
        loading = undefined
        throw failure
      })),
    readyWith: async holds => {
      const known = await resource.ready()
      return holds(known) ? known : resource.fresh()
    },
    fresh: () =>
      (refreshing ??= ajax(path, { quiet: true })
        .get<A>()
        .then(take)
        .finally(() => (refreshing = undefined))),
    refresh: () => resource.fresh().then(() => undefined, miss),
  }
  async function catchUp() {
    await resource.ready()
    if (failed.value) await resource.refresh()
  }
  whenOnlineAgain(() => failed.value && catchUp().catch(() => undefined))
  return resource
}
