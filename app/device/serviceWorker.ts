/**
 * Registers the service worker, which caches the app's files for offline use and receives push messages while the app
 * is closed. Undefined in development, where there is none.
 */
export const startServiceWorker = (): Promise<ServiceWorkerRegistration> | undefined =>
  import.meta.env.PROD && 'serviceWorker' in navigator
    ? navigator.serviceWorker.register('/sw.js').then(() => navigator.serviceWorker.ready)
    : undefined

/** Resolves once the requests of this page go through the service worker. */
export const untilServiceWorkerControls = () =>
  new Promise<void>(done => {
    if (navigator.serviceWorker.controller) done()
    else navigator.serviceWorker.addEventListener('controllerchange', () => done(), { once: true })
  })

/** Updates the service worker. Resolves once the next start of the app uses the newest files. */
export async function updateServiceWorker() {
  const registration = await navigator.serviceWorker?.getRegistration()
  await registration?.update()
  const next = registration?.installing ?? registration?.waiting
  if (!next) return
  await new Promise<void>((done, fail) =>
    next.addEventListener('statechange', () => {
      if (next.state === 'activated') done()
      if (next.state === 'redundant') fail(new Error('The new version could not be kept'))
    }),
  )
}

/** Subscribes to messages of the service worker that have this name. */
export function onServiceWorkerMessage<Message>(name: string, listener: (message: Message) => void) {
  navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<Record<string, Message>>) => {
    if (data?.[name] !== undefined) listener(data[name])
  })
}
