import type { Answer, Id } from '@api/common.ts'
import { readonly, ref } from 'vue'
import { apiBase, appVersion } from '../environment.ts'
import { events } from '../events.ts'
import { makeid } from '../random.ts'
import { localStorageCache, readJson } from '../store/localStorageCache.ts'
import { whenIdle } from '../whenIdle.ts'
import { responseFile } from './responseFile.ts'
import type { CachedResponse } from './cachedResponse.ts'
import { setOnline, setServerError } from './network.ts'
import { requestTimeout } from './requestTimeout.ts'
import { RequestError, isNoResponse, type AjaxConfig, type HttpResponse, type SentRequest } from './request.ts'
import { sendForm } from './sendForm.ts'
import { retryUntilAnswered } from './retryUntilAnswered.ts'

/** Gets every response and every error before the caller does. */
export interface Interceptor {
  reply?(reply: HttpResponse): void
  /**
   * May handle an error: the caller then gets the response that this returns, for example after resending the request.
   */
  failure?(failure: RequestError, resend: () => Promise<HttpResponse>): Promise<HttpResponse> | undefined
}

const busy = ref(0)
/**
 * Number of requests in progress that may change something. Meanwhile, the page isn't reloaded for a new version of the
 * app.
 */
let changingRequests = 0
events.on('renewing', event => {
  if (changingRequests) event.preventDefault()
})

const session = { SI: null as string | null, XSRF: '', quorl: undefined as Id | undefined, UID: null as Id | null }
/** Time of the last response that named outdated caches, in Unix seconds. All later requests confirm it. */
let cacheTime = '0'
let responseCache = localStorageCache()
const interceptors: Interceptor[] = []

function requestHeaders({ key, json, config }: SentRequest): Record<string, string> {
  const { quorlID = session.quorl } = config
  const headers: Record<string, string> = { 'X-Stavora-App': String(appVersion), 'X-Stavora-Cache-Time': cacheTime }
  if (session.SI) headers['X-Si'] = session.SI
  if (session.XSRF) headers['X-XSRF-TOKEN'] = session.XSRF
  if (quorlID !== undefined) headers['X-Quorl'] = String(quorlID)
  if (json !== undefined) headers['Content-Type'] = 'application/json'
  if (key) {
    headers['X-Request-Key'] = key
    // The request may have been queued on this device: from the time of this attempt, the server knows for how long.
    headers['X-Request-Time'] = String(Math.round(Date.now() / 1000))
  }
  return headers
}

/** Returns the URL of a request. `path` may begin with a slash. */
export function serverAddress(path: string, params: AjaxConfig['params'] = {}): string {
  const definedParams = new URLSearchParams()
  for (const [name, value] of Object.entries(params)) {
    if (value !== undefined && value !== null) definedParams.set(name, String(value))
  }
  const address = apiBase + path.replace(/^\//, '')
  const query = definedParams.toString()
  if (!query) return address
  return address + (path.includes('?') ? '&' : '?') + query
}

/**
 * Whether the response comes from our server, which returns only data, text, style sheets and files. An HTML page comes
 * from something in between, such as the login page of a Wi-Fi network, and says nothing about the request.
 */
const isFromApi = ({ headers }: Response) =>
  headers.has('Content-Disposition') || /json|text\/(plain|css)/.test(headers.get('Content-Type') ?? '')

/** Sends a request once. Rejects if there is no response from our server, or if it has an error status. */
async function fetchResponse(request: SentRequest): Promise<HttpResponse> {
  const { body, config } = request
  const wasOffline = !navigator.onLine
  let isAborted = false
  const aborted = config.abortWhen?.then(() => (isAborted = true))
  const timeout = requestTimeout(aborted, config.timeoutMs)
  if (!(body instanceof FormData)) request.json ??= JSON.stringify(body)
  const headers = requestHeaders(request)
  request.SI = session.SI
  request.sentAt = performance.now()
  try {
    const response = await transfer(request, headers, timeout)
    timeout.answers(response.headers.has('Content-Disposition'))
    if (response.ok && !isFromApi(response)) throw new TypeError('Not our server')
    const file = await responseFile(response)
    const text = file ? '' : await response.text()
    setOnline(!isNoResponse(response.status))
    setServerError(response.status >= 500)
    const parsedResponse = toHttpResponse(request, response, text, file)
    if (!response.ok) throw new RequestError(parsedResponse)
    cacheTime = response.headers.get('x-stavora-cache-time') ?? cacheTime
    return parsedResponse
  } catch (error) {
    if (error instanceof RequestError) throw error
    if (!isAborted) setOnline(false)
    throw new RequestError({ status: 0, data: undefined, request }, wasOffline ? 'notSent' : 'unknown')
  } finally {
    timeout.end()
  }
}

/** Sends a request with its files or its JSON. */
function transfer(
  { method, path, body, json, config }: SentRequest,
  headers: Record<string, string>,
  { signal, moved }: ReturnType<typeof requestTimeout>,
): Promise<Response> {
  const address = serverAddress(path, config.params)
  if (body instanceof FormData) {
    return sendForm(address, { headers, body, signal, moved, progress: config.progress })
  }
  return fetch(address, { method, headers, body: json, signal, keepalive: config.keepalive })
}

function toHttpResponse(request: SentRequest, { status, headers }: Response, text: string, file?: File): HttpResponse {
  let data: unknown = file
  return {
    status,
    text,
    headers,
    request,
    // The body is parsed on demand: if a long list hasn't changed, only its text is needed.
    get data() {
      return (data ??= readJson(text) ?? text)
    },
  }
}

/** Sends a request, and lets the interceptors handle the response or the error first. */
async function send(request: SentRequest): Promise<HttpResponse> {
  try {
    const response = await fetchResponse(request)
    for (const interceptor of interceptors) interceptor.reply?.(response)
    return response
  } catch (failure) {
    if (!(failure instanceof RequestError)) throw failure
    for (const interceptor of interceptors) {
      const handled = interceptor.failure?.(failure, () => send(request))
      if (handled) return handled
    }
    throw failure
  }
}

/** Returns the response body, or throws if it says `success: false`. */
function requireSuccess<T>(response: HttpResponse): T {
  if ((response.data as Answer | null)?.success === false) throw new RequestError(response)
  return response.data as T
}

/** Requests to one path of the server. */
class AjaxRequest {
  private config: AjaxConfig
  private path: string
  /** The cache of the current user, even if they have signed out when the response arrives. */
  private cache = responseCache

  constructor(path: string, config: AjaxConfig = {}) {
    this.path = path
    this.config = config
  }

  get = <T>() => this.uncached<T>('GET')
  /**
   * If the caller may send the same request again later, it passes an idempotency `key`, so that the server carries it
   * out only once.
   */
  post = <T>(body?: unknown, key?: string) => this.uncached<T>('POST', body, key)
  put = <T>(body?: unknown) => this.uncached<T>('PUT', body)
  patch = <T>(body?: unknown) => this.uncached<T>('PATCH', body)

  /**
   * Sends a change that must neither get lost nor be made twice: retries until the server responds, as long as the app
   * is open. A caller that stores the change and may send it again after a restart passes its own `key`.
   */
  async change<T>(body?: unknown, options: { key?: string; method?: string } = {}): Promise<T> {
    const { key = makeid(), method = 'POST' } = options
    const request: SentRequest = {
      method,
      path: this.path,
      body,
      config: this.config,
      key,
      isUserInitiated: !this.config.quiet,
    }
    const { UID } = session
    changingRequests++
    if (!this.config.quiet) busy.value++
    try {
      const response = await retryUntilAnswered(() => send(request), {
        isOver: () => session.UID !== UID,
        isKept: Boolean(options.key),
      })
      return requireSuccess<T>(response)
    } finally {
      changingRequests--
      if (!this.config.quiet) busy.value--
    }
  }

  /** Like `change()`, for legacy endpoints that write on GET. */
  changeByGet = <T>() => this.change<T>(undefined, { method: 'GET' })

  /**
   * Returns the cached response first, then that of the server. Cached by path and body, or by `storedAs` instead of
   * the body.
   */
  getc = <T>(storedAs?: unknown) => this.cached<T>('GET', undefined, storedAs)
  /** Like `getc()`, for a request with a body. */
  postc = <T>(body?: unknown, storedAs = body) => this.cached<T>('POST', body, storedAs)

  /** Returns the cached response of `getc` or `postc`. */
  getStored = <T>(storedAs?: unknown) => this.cache.getItem<T>(this.cacheKey(storedAs))
  /** Updates the cached response, or removes it if `response` is undefined. */
  setStored(storedAs: unknown, response: unknown) {
    const key = this.cacheKey(storedAs)
    return response === undefined ? this.cache.removeItem(key) : this.cache.setItem(key, response)
  }

  private cacheKey = (storedAs: unknown) => this.path + (JSON.stringify(storedAs) ?? '')

  private async uncached<T>(method: string, body?: unknown, key?: string): Promise<T> {
    return requireSuccess<T>(await this.reply(method, body, key))
  }

  /** Sends a request once, and counts it while it is in progress. */
  private async reply(method: string, body: unknown, key?: string): Promise<HttpResponse> {
    const { path, config } = this
    // Requests with a key are changes by the user, who waits for them unless they are sent in the background.
    const isUserInitiated = config.isUserInitiated ?? (Boolean(key) && !config.quiet)
    const mayChange = method !== 'GET'
    if (mayChange) changingRequests++
    if (!config.quiet) busy.value++
    try {
      return await send({ method, path, body, config, key, isUserInitiated })
    } finally {
      if (mayChange) changingRequests--
      if (!config.quiet) busy.value--
    }
  }

  /**
   * Returns the cached response with that of the server. Short texts are read from localStorage at once, large ones from
   * another store, which takes a moment.
   */
  private cached<T>(method: string, body: unknown, storedAs: unknown): CachedResponse<T> {
    const { UID } = session
    const { cache } = this
    const key = this.cacheKey(storedAs)
    let cachedText = cache.getText(key)
    let cachedData = readJson<T>(cachedText)
    async function findLargeText() {
      cachedText = (await cache.getLargeText(key)) ?? null
      cachedData = readJson<T>(cachedText)
    }
    const searchingLargeText = cachedData ? undefined : findLargeText()

    const request = async () => {
      const freshResponse = await this.reply(method, body)
      // Wait for the search on the device. If it finds the same response, there is no need to parse and store it again.
      await searchingLargeText
      // Returning the same object tells the caller that nothing has changed.
      if (cachedData && freshResponse.text === cachedText) return cachedData
      const freshData = requireSuccess<T>(freshResponse)
      cache.setTextLater(key, freshResponse.text)
      return freshData
    }
    async function requestWhenIdle() {
      await searchingLargeText
      if (!cachedData) return request()
      return new Promise<T>(resolve => {
        void whenIdle(() => {
          // Don't request anything after the user has signed out.
          if (session.UID === UID) resolve(request())
        })
      })
    }
    const fresh = this.config.canWait ? requestWhenIdle() : request()
    // A caller that only uses the cached response doesn't handle this promise.
    fresh.catch(() => undefined)

    async function firstResponse() {
      await searchingLargeText
      if (cachedData) response.fresh = fresh
      return cachedData ?? fresh
    }
    const response: CachedResponse<T> = firstResponse()
    if (cachedData) response.stored = cachedData
    return response
  }
}

export const ajax = Object.assign((path: string, config?: AjaxConfig) => new AjaxRequest(path, config), {
  /** Number of requests in progress, for the busy indicator. */
  busy: readonly(busy),
  interceptors,

  getSI: () => session.SI,
  setSI: (id: string | null) => void (session.SI = id || null),
  setXSRF: (token: string) => void (session.XSRF = token),
  setCurrentQuorl: (quorlID: Id | undefined) => void (session.quorl = quorlID),
  /**
   * Sets the user whose cached responses are used from now on. Null after signing out: responses that arrive later still
   * belong to that user's cache, which is deleted.
   */
  setUID(userID: Id | null) {
    session.UID = userID
    if (userID) responseCache = localStorageCache(String(userID))
  },
  getUID: () => session.UID,

  /** Returns the URL of an image that the server resizes to these dimensions. */
  fitImage(file: string, width?: number, height?: number, border?: boolean): string {
    const ratio = window.devicePixelRatio || 1
    let address = `${apiBase}components/default/ressourceServer/fitImage.php?`
    if (width) address += `width=${Math.round(width * ratio)}`
    if (height) address += `&height=${Math.round(height * ratio)}`
    if (border === false) address += '&border=0'
    return `${address}&cut=1&zoom=1&file=${file.replace('?', '&')}`
  },
})
