import { native } from './native.ts'

/** Reads a setting from the bundle of a native build. Undefined in browsers, which have none. */
export const readBundleSetting: ((key: string) => Promise<string>) | undefined =
  native?.readBundleSetting && (key => native!.readBundleSetting!(key))
