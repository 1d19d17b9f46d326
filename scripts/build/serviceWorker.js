// Keeps the app's own files on the device. The build puts this version's files in place of the two names below.
const version = '__VERSION__'
const files = __FILES__

const page = '/index.html'
const prefix = 'app-'

async function install() {
  const cache = await caches.open(prefix + version)
  await cache.addAll(files)
  await self.skipWaiting()
}

/** The version before this one stays: a page that is still open may load more of its screens. */
async function activate() {
  const names = (await caches.keys()).filter(name => name.startsWith(prefix) && name !== prefix + version)
  await Promise.all(names.slice(0, -1).map(name => caches.delete(name)))
  await self.clients.claim()
}

async function answer(request) {
  const key = request.mode === 'navigate' ? page : request
  const own = await caches.open(prefix + version)
  return (await own.match(key)) ?? (await caches.match(key)) ?? fetch(request)
}

self.addEventListener('install', event => event.waitUntil(install()))
self.addEventListener('activate', event => event.waitUntil(activate()))
self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  const isOwn = pathname === '/' || files.includes(pathname) || pathname.startsWith('/static/')
  if (request.method === 'GET' && origin === self.location.origin && isOwn) event.respondWith(answer(request))
})
