import { localStorageCache } from './localStorageCache.ts'

/** What the login screen remembers; no logout clears it. */
export const loginStore = localStorageCache('login')
