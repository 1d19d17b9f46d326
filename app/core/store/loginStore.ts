import { localStorageCache } from './localStorageCache.ts'

/** Data that the login page stores on this device. Signing out doesn't delete it. */
export const loginStore = localStorageCache('login')
