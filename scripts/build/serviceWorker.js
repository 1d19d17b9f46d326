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
  const kept = await Promise.all(names.map(async name => (await caches.open(name)).keys()))
  return [english, ...kept.flat().map(({ url }) => catalogIn(url))]
}

async function install() {
  const used = await usedCatalogs()
  const cache = await caches.open(prefix + version)
  await cache.addAll(files.filter(file => !catalogIn(file) || used.includes(catalogIn(file))))
  await self.skipWaiting()
}

/** Keeps the previous version, since a page that is still open may load more of its files. */
async function activate() {
  const names = (await caches.keys()).filter(name => name.startsWith(prefix) && name !== prefix + version)
  await Promise.all(names.slice(0, -1).map(name => caches.delete(name)))
  await self.clients.claim()
}

async function answer(request) {
  const key = request.mode === 'navigate' ? page : request
  const own = await caches.open(prefix + version)
  const kept = (await own.match(key)) ?? (await caches.match(key))
  if (kept) return kept
  const fetched = await fetch(request)
  // The user has changed the language of the app. Without space to store the catalog, it is still used.
  if (fetched.ok && catalogIn(request.url)) await own.put(request, fetched.clone()).catch(() => undefined)
  return fetched
}

const openPages = () => self.clients.matchAll({ type: 'window' })

/** Sends a message to every open page. Its only key is the type of the message. */
const tellPages = async message => (await openPages()).forEach(one => one.postMessage(message))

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
  await tellPages({ pushed: message })
}

async function openMessage(message) {
  const [open] = await openPages()
  if (!open) return self.clients.openWindow(`/#!/fwd/${message.actionID}`)
  open.postMessage({ tapped: message })
  return open.focus()
}

const shared = 'shared-files'

/** Stores the files that another app shares, until a form uses them. The next files replace them. */
async function takeShared(request) {
  const form = await request.formData()
  await caches.delete(shared)
  const cache = await caches.open(shared)
  const given = form.getAll('files').filter(file => file instanceof File)
  // Without space, nothing is stored. The app notices that and tells the user.
  await Promise.allSettled(
    given.map((file, at) =>
      cache.put(
        `/shared/${at}`,
        new Response(file, { headers: { 'content-type': file.type, 'x-name': encodeURIComponent(file.name) } }),
      ),
    ),
  )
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
  if (request.method === 'POST' && pathname === '/share') return event.respondWith(takeShared(request))
  // Redirects like the server, so that NFC tags also work offline.
  const [, tag] = /^\/tag\/([^/]+)$/.exec(pathname) ?? []
  if (tag) return event.respondWith(Response.redirect(`/#!/mobileTag/brisq/code/${tag}`, 302))
  const isOwn = pathname === '/' || files.includes(pathname) || pathname.startsWith('/static/')
  if (request.method === 'GET' && isOwn) event.respondWith(answer(request))
})
