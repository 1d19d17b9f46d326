import { generateRequestDetails, generateVAPIDKeys, type PushSubscription, type VapidKeys } from 'web-push'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isWriteError } from '../data/isWriteError.ts'
import { secondsPerDay } from '../time/time.ts'
import { isPublicHttps, postToPublicUrl } from './outboundHttp.ts'

export type { PushSubscription }

/** "later": the push service can't be reached or is overloaded. "gone": the subscription has ended. */
export type Delivery = 'sent' | 'later' | 'gone'

export interface WebPush {
  /** Public key of this server. Browsers need it to subscribe, and then accept messages only from this server. */
  publicKey: string
  /**
   * Sends a push message. A device that was off only gets the last message of each topic. Throws if the message is
   * rejected for good.
   */
  send(to: PushSubscription, message: string, topic: string): Promise<Delivery>
}

/** How long the push service stores a message for a device that is off, in seconds. */
export const pushLifetimeSeconds = secondsPerDay

const timeoutMs = 10_000

/**
 * Returns the keys for push messages. Each subscription is bound to them: with new keys, all devices would have to
 * subscribe again.
 */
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
    if (!isWriteError(error)) throw error
  }
  return keys
}

/**
 * Sends push messages through the services of phone and browser vendors. Messages are encrypted, so these services
 * can't read them.
 */
export function createWebPush({ dataDir, mailFrom }: { dataDir: string; mailFrom: string }): WebPush {
  const keys = readKeys(dataDir)
  const vapidDetails = { subject: `mailto:${mailFrom}`, ...keys }
  return {
    publicKey: keys.publicKey,
    async send(to, message, topic) {
      if (!isPublicHttps(to.endpoint)) return 'gone'
      const options = { vapidDetails, topic, TTL: pushLifetimeSeconds, urgency: 'high' } as const
      const { headers, body } = generateRequestDetails(to, message, options)
      const status = await postToPublicUrl(to.endpoint, headers, body, timeoutMs).catch(() => undefined)
      if (status === 404 || status === 410) return 'gone'
      if (!status || status === 429 || status >= 500) return 'later'
      if (status >= 300) throw new Error(`${new URL(to.endpoint).host} answers a message with ${status}`)
      return 'sent'
    },
  }
}
