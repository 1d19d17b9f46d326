import { defineAsyncComponent, type Component } from 'vue'

export type Load<Part> = () => Promise<{ default: Part }>

/** How often files did not arrive, by their address. */
const failures = new Map<string, number>()

/**
 * Some browsers remember for as long as the page lives that a file did not arrive, and ask for it no more. Under another
 * address they do.
 */
export const lazyModule =
  <Part>(load: Load<Part>): Load<Part> =>
  async () => {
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

/** A component whose file comes when it is needed. */
export const lazyComponent = <Part extends Component>(load: Load<Part>) => defineAsyncComponent(lazyModule(load))
