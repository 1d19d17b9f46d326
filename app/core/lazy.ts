import { defineAsyncComponent, type Component } from 'vue'

type Module<Part> = { default: Part }

/**
 * A browser remembers for as long as the page lives that a file did not arrive, and asks for it no more. Under another
 * address it does.
 */
export function lazyModule<Part>(load: () => Promise<Module<Part>>) {
  let missing: string | undefined
  let tries = 0
  return async (): Promise<Module<Part>> => {
    try {
      return await (missing ? (import(/* @vite-ignore */ `${missing}?${++tries}`) as ReturnType<typeof load>) : load())
    } catch (failure) {
      missing ??= /https?:\S+\.js/.exec(String(failure))?.[0]
      throw failure
    }
  }
}

/** A component whose file comes when it is needed. */
export const lazyComponent = <Part extends Component>(load: () => Promise<Module<Part>>) =>
  defineAsyncComponent(lazyModule(load))
