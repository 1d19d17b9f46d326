import type { NotificationsAnswer } from '../api/entries/notifications.ts'
import { signInClient } from './client.ts'
import { median, repeat, type Hotel, type Row } from './harness.ts'

/** Measures the response times of the most frequent requests. */
export async function answers({ address }: Hotel): Promise<Row[]> {
  const { timeRequest, headers } = await signInClient(address, 'admin')
  const row = async (method: string, path: string, limit: number, body?: object): Promise<Row> => ({
    what: `${method} ${path}`,
    measured: median(await repeat(50, () => timeRequest(method, path, body))),
    limit,
    unit: 'ms',
  })
  const loaded = await fetch(`${address}/notifications.json`, { method: 'POST', headers, body: '{}' })
  const { lastNotificationID } = (await loaded.json()) as NotificationsAnswer
  const today = Math.floor(Date.now() / 86_400_000) * 86_400
  const month = { start: today - 15 * 86_400, end: today + 20 * 86_400 }
  return [
    await row('POST', 'user/sessionInfo.json', 5),
    await row('GET', 'user.json', 20),
    await row('POST', 'notifications.json', 5, { lastNotificationID }),
    await row('POST', 'calendar2.json', 20, month),
  ]
}
