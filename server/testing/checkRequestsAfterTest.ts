import type { FastifyInstance } from 'fastify'
import { onTestFinished } from 'vitest'
import { hashPassword, defaultHashCost } from '../core/accounts/passwords.ts'
import { recordRequests } from './sentRequests.ts'
import { sendAsOutsiders } from './outsiders.ts'
import { tryWrongValues } from './invalidValues.ts'

/**
 * Makes hashing passwords fast: it is slow on purpose, and would take minutes in this check. Returns a function that
 * undoes this.
 */
async function useCheapPasswords({ db }: FastifyInstance) {
  const cost = { ...defaultHashCost }
  Object.assign(defaultHashCost, { N: 2, r: 1, p: 1 })
  const hash = await hashPassword('right password')
  db.run('UPDATE users SET password = iif(password IS NULL, NULL, ?1), pin = iif(pin IS NULL, NULL, ?1)', hash)
  return () => Object.assign(defaultHashCost, cost)
}

/**
 * After a test has passed, repeats all of its requests with invalid values, and as users without access. So routes need
 * no tests of their own for these cases.
 */
export function checkRequestsAfterTest(app: FastifyInstance, jobTimers: NodeJS.Timeout[]) {
  const sentRequests = recordRequests(app)
  onTestFinished(async ({ task }) => {
    const requests = sentRequests()
    // Skip this check if the test itself has failed.
    if (!requests.length || task.result?.state === 'fail') return
    // Otherwise the check would blame a request for what a scheduled job changes meanwhile.
    for (const timer of jobTimers) clearInterval(timer)
    const restoreCost = await useCheapPasswords(app)
    const faults = [...(await tryWrongValues(app, requests)), ...(await sendAsOutsiders(app, requests))]
    restoreCost()
    // Show only some of the faults: many of them usually have the same cause.
    if (faults.length) throw new Error([`Faults: ${faults.length}`, ...faults.slice(0, 20)].join('\n'))
  }, 600_000)
}
