// The service worker: stores the files of the app on the device, and handles push messages and shared files. The build
// replaces the two placeholders below.
const version = '__VERSION__'
const files = __FILES__

const page = '/index.html'
const prefix = 'app-'

const english = 'en_US.utf8.stavora'
/** Returns the ID of the catalog in a file, if it is one: "/static/de_DE.utf8.stavora-1a2b3c4d.json". */
const catalogIn = file => /\/(\w+\.utf8\.\w+)-[\w-]{8}\.json$/.exec(file)?.[1]

/** Returns the languages in which the app has been used on this device. */
async function usedCatalogs() {
  const names = (await caches.keys()).filter(name => name.startsWith(prefix))
  const cachedRequests = await Promise.all(names.map(async name => (await caches.open(name)).keys()))
  return [english, ...cachedRequests.flat().map(({ url }) => catalogIn(url))]
}

/** Stores all files of this version, but only the catalogs of the languages that are used. */
async function install() {
  const languages = await usedCatalogs()
  const cache = await caches.open(prefix + version)
  await cache.addAll(files.filter(file => !catalogIn(file) || languages.includes(catalogIn(file))))
  await self.skipWaiting()
}

/** Keeps the previous version, since a page that is still open may load more of its files. */
async function activate() {
  const names = (await caches.keys()).filter(name => name.startsWith(prefix) && name !== prefix + version)
  await Promise.all(names.slice(0, -1).map(name => caches.delete(name)))
  await self.clients.claim()
}

/** Returns a file from the device, or else from the server. */
async function loadFile(request) {
  const key = request.mode === 'navigate' ? page : request
  const currentCache = await caches.open(prefix + version)
  // An open page of the previous version may need a file from its cache.
  const cachedResponse = (await currentCache.match(key)) ?? (await caches.match(key))
  if (cachedResponse) return cachedResponse
  const response = await fetch(request)
  // The user has changed the language of the app. Without space to store the catalog, it is still used.
  if (response.ok && catalogIn(request.url)) await currentCache.put(request, response.clone()).catch(() => undefined)
  return response
}

const openPages = () => self.clients.matchAll({ type: 'window' })

/** Sends a message to every open page. Its only key is the type of the message. */
async function notifyPages(message) {
  for (const client of await openPages()) client.postMessage(message)
}

/** Browsers revoke the permission for push messages from apps that don't show them. */
async function showMessage(message) {
  const { title, text, tag, silent, badge } = message
  await self.registration.showNotification(title, {
    body: text,
    tag,
    renotify: !silent,
    silent,
    icon: '/img/icon-192.png',
    badge: '/img/badge.png',
    data: message,
  })
  if (badge !== undefined) await navigator.setAppBadge?.(badge).catch(() => undefined)
  await notifyPages({ pushed: message })
}

/** Opens the entry of a push message that the user has tapped. */
async function openMessage(message) {
  const [openPage] = await openPages()
  if (!openPage) return self.clients.openWindow(`/#!/fwd/${message.actionID}`)
  openPage.postMessage({ tapped: message })
  return openPage.focus()
}

const sharedFilesCache = 'shared-files'

/** Stores the files that another app shares, until a form uses them. The next files replace them. */
async function storeSharedFiles(request) {
  const form = await request.formData()
  await caches.delete(sharedFilesCache)
  const cache = await caches.open(sharedFilesCache)
  const sharedFiles = form.getAll('files').filter(file => file instanceof File)
  const stored = sharedFiles.map((file, index) => {
    const headers = { 'content-type': file.type, 'x-name': encodeURIComponent(file.name) }
    return cache.put(`/shared/${index}`, new Response(file, { headers }))
  })
  // Without space, nothing is stored. The app notices that and tells the user.
  await Promise.allSettled(stored)
  return Response.redirect('/#!/home', 303)
}

self.addEventListener('install', event => event.waitUntil(install()))
self.addEventListener('activate', event => event.waitUntil(activate()))
self.addEventListener('push', event => event.waitUntil(showMessage(event.data.json())))
self.addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(openMessage(event.notification.data))
})
self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (origin !== self.location.origin) return
  if (request.method === 'POST' && pathname === '/share') return event.respondWith(storeSharedFiles(request))
  // Redirects like the server, so that NFC tags also work offline.
  const [, tag] = /^\/tag\/([^/]+)$/.exec(pathname) ?? []
  if (tag) return event.respondWith(Response.redirect(`/#!/mobileTag/brisq/code/${tag}`, 302))
  const isAppFile = pathname === '/' || files.includes(pathname) || pathname.startsWith('/static/')
  if (request.method === 'GET' && isAppFile) event.respondWith(loadFile(request))
})
