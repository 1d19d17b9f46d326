import { events } from '../events.ts'

/** Settles when there is a session, and never fails: whoever needs one waits for it. */
export const loginProcess = new Promise<void>(ready => {
  events.once('loginComplete', () => ready())
})
