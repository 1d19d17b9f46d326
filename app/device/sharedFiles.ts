import { native } from './native.ts'

/** The cache in which the service worker puts shared files. */
const cacheName = 'shared-files'

/** Returns the shared files, and removes them from the cache. Undefined if nothing was shared. */
async function takeFromBrowser(): Promise<File[] | undefined> {
  if (!('caches' in window) || !(await caches.has(cacheName))) return undefined
  const cache = await caches.open(cacheName)
  const files: File[] = []
  for (const request of await cache.keys()) {
    const response = (await cache.match(request))!
    const name = decodeURIComponent(response.headers.get('x-name') ?? '')
    const type = response.headers.get('content-type') ?? ''
    files.push(new File([await response.blob()], name, { type }))
  }
  await caches.delete(cacheName)
  return files
}

/**
 * Calls `listener` with the files that another app has shared with this one, or `lost` if the device had no space to
 * store them. Browsers restart the app for each share, so one check at the start is enough.
 */
export async function onFilesShared(listener: (files: File[]) => void, lost: () => void) {
  if (native?.onSharedFiles) return native.onSharedFiles(listener)
  const files = await takeFromBrowser().catch(() => undefined)
  if (!files) return
  if (files.length) listener(files)
  else lost()
}
