import { defineAsyncComponent, type AsyncComponentOptions, type Component } from 'vue'

export type Load<Part> = () => Promise<{ default: Part }>

/** How often files did not arrive, by their address. */
const failures = new Map<string, number>()

/**
 * Some browsers remember for as long as the page lives that a file did not arrive, and ask for it no more. Under another
 * address they do.
 */
export const lazyModule =
  <Module extends object>(load: () => Promise<Module>) =>
  async (): Promise<Module> => {
    try {
      return await load()
    } catch (failure) {
      const address = /https?:\S+\.js/.exec(String(failure))?.[0]
      if (!address) throw failure
      const count = failures.get(address) ?? 0
      try {
        if (!count) throw failure
        return await import(/* @vite-ignore */ `${address}?${count}`)
      } catch (latest) {
        failures.set(address, count + 1)
        throw latest
      }
    }
  }

/** A part of the app can't be had. Each browser has its own words for it. */
export const isNotLoaded = (failure: unknown) => /dynamically imported module|module script/i.test(String(failure))

const pause = 1000
const longestPauses = 5

interface Waiting extends Pick<AsyncComponentOptions, 'loadingComponent' | 'delay'> {
  /** Called whenever it is still not there, but for the first time: one lost file is soon made up for. */
  missed?(): void
}

/** A component whose file comes when it is needed, and is asked for until it does. */
export const lazyComponent = <Part extends Component>(load: Load<Part>, { missed, ...waiting }: Waiting = {}) =>
  defineAsyncComponent({
    ...waiting,
    loader: lazyModule(load),
    onError(failure, retry, fail, attempts) {
      if (!isNotLoaded(failure)) return fail()
      if (attempts > 1) missed?.()
      setTimeout(retry, pause * Math.min(attempts, longestPauses))
    },
  })

/**
 * The same for a part that no screen shows. It may come under another address than others know it by: what they share with
 * it stands in files of their own.
 */
export async function partOf<Module extends object>(load: () => Promise<Module>): Promise<Module> {
  const attempt = lazyModule(load)
  for (let attempts = 1; ; attempts++) {
    try {
      return await attempt()
    } catch (failure) {
      if (!isNotLoaded(failure)) throw failure
      await new Promise(done => setTimeout(done, pause * Math.min(attempts, longestPauses)))
    }
  }
}
