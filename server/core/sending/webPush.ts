import { generateRequestDetails, generateVAPIDKeys, type PushSubscription, type VapidKeys } from 'web-push'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { cannotWrite } from '../data/cannotWrite.ts'
import { day } from '../time/time.ts'
import { isOutsideHttps, postOutside } from './outside.ts'

export type { PushSubscription }

/** "later": the push service can't be reached or has too much to do. "gone": this phone hears of nothing any more. */
export type Delivery = 'sent' | 'later' | 'gone'

export interface WebPush {
  /** Browsers ask for it, and let only this server reach them. */
  publicKey: string
  /** Of messages with the same topic, a phone that was off gets the last one only. Fails when it is refused for good. */
  send(to: PushSubscription, message: string, topic: string): Promise<Delivery>
}

/** So long a phone that is off can still get a message. */
export const pushLife = day

const patience = 10_000

/** Every phone is bound to these keys: with new ones, each has to register again. */
function readKeys(dataDir: string): VapidKeys {
  const file = join(dataDir, 'pushKeys.json')
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  }
  const keys = generateVAPIDKeys()
  try {
    writeFileSync(file, JSON.stringify(keys), { mode: 0o600, flush: true })
  } catch (error) {
    if (!cannotWrite(error)) throw error
  }
  return keys
}

/** Reaches phones and browsers by way of their makers' push services, which can't read what passes through. */
export function createWebPush({ dataDir, mailFrom }: { dataDir: string; mailFrom: string }): WebPush {
  const keys = readKeys(dataDir)
  const vapidDetails = { subject: `mailto:${mailFrom}`, ...keys }
  return {
    publicKey: keys.publicKey,
    async send(to, message, topic) {
      if (!isOutsideHttps(to.endpoint)) return 'gone'
      const options = { vapidDetails, topic, TTL: pushLife, urgency: 'high' } as const
      const { headers, body } = generateRequestDetails(to, message, options)
      const status = await postOutside(to.endpoint, headers, body, patience).catch(() => undefined)
      if (status === 404 || status === 410) return 'gone'
      if (!status || status === 429 || status >= 500) return 'later'
      if (status >= 300) throw new Error(`${new URL(to.endpoint).host} answers a message with ${status}`)
      return 'sent'
    },
  }
}
