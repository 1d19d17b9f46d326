import { defineAsyncComponent, type AsyncComponentOptions, type Component } from 'vue'

export type Load<Part> = () => Promise<{ default: Part }>

/** How often each file failed to load, by URL. */
const failures = new Map<string, number>()

/**
 * Returns a function that imports a module. After an error, its next call requests the file under another URL, since
 * some browsers remember a failed import until the page is reloaded.
 */
export const lazyModule =
  <Module extends object>(load: () => Promise<Module>) =>
  async (): Promise<Module> => {
    try {
      return await load()
    } catch (failure) {
      const address = /https?:\S+\.js/.exec(String(failure))?.[0]
      if (!address) throw failure
      const failureCount = failures.get(address) ?? 0
      if (!failureCount) {
        failures.set(address, 1)
        throw failure
      }
      try {
        return await import(/* @vite-ignore */ `${address}?${failureCount}`)
      } catch (latestFailure) {
        failures.set(address, failureCount + 1)
        throw latestFailure
      }
    }
  }

/** Whether an error means that a part of the app couldn't be loaded. Each browser has its own message for that. */
export const isLoadError = (failure: unknown) => /dynamically imported module|module script/i.test(String(failure))

const retryDelayMs = 1000
const maxDelayFactor = 5

interface LazyOptions extends Pick<AsyncComponentOptions, 'loadingComponent' | 'delay'> {
  /** Called after each failed attempt except the first, since a single retry usually helps. */
  onRepeatedFailure?(): void
}

/** Defines a component that is loaded on first use. Loading is retried until it succeeds. */
export const lazyComponent = <Part extends Component>(
  load: Load<Part>,
  { onRepeatedFailure, ...options }: LazyOptions = {},
) =>
  defineAsyncComponent({
    ...options,
    loader: lazyModule(load),
    onError(failure, retry, fail, attempts) {
      if (!isLoadError(failure)) return fail()
      if (attempts > 1) onRepeatedFailure?.()
      setTimeout(retry, retryDelayMs * Math.min(attempts, maxDelayFactor))
    },
  })

/**
 * Like `lazyComponent()`, for modules without a component. A retry may load the module a second time, under another URL
 * and with its own state. So state that other modules share has to be in a separate file.
 */
export async function loadModule<Module extends object>(load: () => Promise<Module>): Promise<Module> {
  const attempt = lazyModule(load)
  for (let attempts = 1; ; attempts++) {
    try {
      return await attempt()
    } catch (failure) {
      if (!isLoadError(failure)) throw failure
      await new Promise(done => setTimeout(done, retryDelayMs * Math.min(attempts, maxDelayFactor)))
    }
  }
}
