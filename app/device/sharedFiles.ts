import { native } from './native.ts'

/** Where the service worker lays them down. */
const place = 'shared-files'

async function takeFromBrowser(): Promise<File[] | undefined> {
  if (!('caches' in window) || !(await caches.has(place))) return undefined
  const cache = await caches.open(place)
  const files: File[] = []
  for (const request of await cache.keys()) {
    const answer = (await cache.match(request))!
    const name = decodeURIComponent(answer.headers.get('x-name') ?? '')
    files.push(new File([await answer.blob()], name, { type: answer.headers.get('content-type') ?? '' }))
  }
  await caches.delete(place)
  return files
}

/**
 * Hears of files that somebody shares with this app from another one, and where the device had no room for them. Browsers
 * start it anew for that.
 */
export async function filesShared(listener: (files: File[]) => void, lost: () => void) {
  if (native?.onSharedFiles) return native.onSharedFiles(listener)
  const files = await takeFromBrowser().catch(() => undefined)
  if (files?.length) listener(files)
  else if (files) lost()
}
