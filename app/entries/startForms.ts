import { formCopies } from './form/formCopies.ts'
import { readHere } from './readHere.ts'
import { intentHandler } from './uploads/intentHandler.ts'

/** What was written or read without a connection. */
export function startForms() {
  formCopies.start()
  readHere.start()
  // Files that somebody shared with the app from another one. They may belong to a form that she had begun.
  return intentHandler.init()
}
