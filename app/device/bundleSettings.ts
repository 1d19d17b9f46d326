import { native } from './native.ts'

/** Reads what the app was bundled with under this key. Browsers have no such settings. */
export const readBundleSetting: ((key: string) => Promise<string>) | undefined =
  native?.readBundleSetting && (key => native!.readBundleSetting!(key))
