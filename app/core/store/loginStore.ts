import { localStorageCache } from './localStorageCache.ts'

/** What the login page remembers. Signing out doesn't delete it. */
export const loginStore = localStorageCache('login')
