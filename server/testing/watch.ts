import type { FastifyInstance } from 'fastify'
import { onTestFinished } from 'vitest'
import { hashPassword, usualCost } from '../core/accounts/passwords.ts'
import { recordRequests } from './sentRequests.ts'
import { sendAsStrangers } from './strangers.ts'
import { tryWrongValues } from './wrongValues.ts'

/** What takes long by intention: it would take minutes here. */
async function cheapenPasswords({ db }: FastifyInstance) {
  const cost = { ...usualCost }
  Object.assign(usualCost, { N: 2, r: 1, p: 1 })
  const hash = await hashPassword('right password')
  db.run('UPDATE users SET password = iif(password IS NULL, NULL, ?1), pin = iif(pin IS NULL, NULL, ?1)', hash)
  return () => Object.assign(usualCost, cost)
}

/**
 * Sends all that a test has sent once more when it is through, so that no route needs tests of its own for this:
 * with wrong values, and as people whom it is no business of.
 */
export function watchOver(app: FastifyInstance) {
  const sentRequests = recordRequests(app)
  onTestFinished(async ({ task }) => {
    const requests = sentRequests()
    // A test that failed has said enough.
    if (!requests.length || task.result?.state === 'fail') return
    const restoreCost = await cheapenPasswords(app)
    const complaints = [...(await tryWrongValues(app, requests)), ...(await sendAsStrangers(app, requests))]
    restoreCost()
    // One open door is often found by many requests.
    if (complaints.length) throw new Error([`Faults: ${complaints.length}`, ...complaints.slice(0, 20)].join('\n'))
  }, 600_000)
}
