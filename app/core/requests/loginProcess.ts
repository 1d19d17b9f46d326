import { events } from '../events.ts'

/** Resolves once a user is signed in. Never rejects. */
export const loginProcess = new Promise<void>(ready => {
  events.once('loginComplete', () => ready())
})
