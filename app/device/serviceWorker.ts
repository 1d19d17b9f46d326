/**
 * Keeps the app's own files, so that it opens without a network too, and works while the app is closed. Only a built app
 * has one.
 */
export const startServiceWorker = (): Promise<ServiceWorkerRegistration> | undefined =>
  import.meta.env.PROD && 'serviceWorker' in navigator
    ? navigator.serviceWorker.register('/sw.js').then(() => navigator.serviceWorker.ready)
    : undefined

/** Settles when what the page fetches goes through it. */
export const serviceWorkerControls = () =>
  new Promise<void>(done => {
    if (navigator.serviceWorker.controller) done()
    else navigator.serviceWorker.addEventListener('controllerchange', () => done(), { once: true })
  })

/** Settles when the newest files are what opens next. */
export async function renewServiceWorker() {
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

/** Hears what it has to tell the page, by the name of the message. */
export function hearServiceWorker<Message>(name: string, listener: (message: Message) => void) {
  navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<Record<string, Message>>) => {
    if (data?.[name] !== undefined) listener(data[name])
  })
}
