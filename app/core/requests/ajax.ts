import type { Answer, Id } from '@api/common.ts'
import { readonly, ref } from 'vue'
import { apiBase, appVersion } from '../environment.ts'
import { events } from '../events.ts'
import { makeid } from '../random.ts'
import { localStorageCache, readJson } from '../store/localStorageCache.ts'
import { whenIdle } from '../whenIdle.ts'
import { answeredFile } from './answeredFile.ts'
import type { Answers } from './follow.ts'
import { setOnline } from './network.ts'
import { patient } from './patience.ts'
import { FailedReply, isUnanswered, type AjaxConfig, type Reply, type SentRequest } from './reply.ts'
import { sendForm } from './sendForm.ts'
import { untilAnswered } from './untilAnswered.ts'

/** Sees every reply before the caller does. */
export interface Interceptor {
  reply?(reply: Reply): void
  /** May hold the failure back and answer in its place, for example after sending the request again. */
  failure?(failure: FailedReply, resend: () => Promise<Reply>): Promise<Reply> | undefined
}

const busy = ref(0)
/** Requests under way that may change something. */
let changing = 0
events.on('renewing', event => changing && event.preventDefault())

const session = { SI: null as string | null, XSRF: '', quorl: undefined as Id | undefined, UID: null as Id | null }
let replies = localStorageCache()
const interceptors: Interceptor[] = []

function headers({ quorlID = session.quorl }: AjaxConfig): Record<string, string> {
  const set: Record<string, string> = { 'X-Stavora-App': String(appVersion) }
  if (session.SI) set['X-Si'] = session.SI
  if (session.XSRF) set['X-XSRF-TOKEN'] = session.XSRF
  if (quorlID !== undefined) set['X-Quorl'] = String(quorlID)
  return set
}

/** What is sent under a key may have waited here: by the time of this attempt the server knows for how long. */
const keyOf = (key: string) => ({ 'X-Request-Key': key, 'X-Request-Time': String(Math.round(Date.now() / 1000)) })

/** Paths come with and without a slash in front; the base ends with one. */
export function serverAddress(path: string, params: AjaxConfig['params'] = {}): string {
  const given = Object.entries(params).filter(([, value]) => value !== undefined && value !== null)
  const query = new URLSearchParams(given.map(([key, value]) => [key, String(value)])).toString()
  return apiBase + path.replace(/^\//, '') + (query && (path.includes('?') ? '&' : '?') + query)
}

/**
 * The server answers with data, texts, a style sheet and files. A page, such as that of a wireless network where one has
 * to sign in first, comes from somebody in between and says nothing about the request.
 */
const isOurs = ({ headers }: Response) =>
  headers.has('Content-Disposition') || /json|text\/(plain|css)/.test(headers.get('Content-Type') ?? '')

async function fetchReply(request: SentRequest): Promise<Reply> {
  const { body, config } = request
  const address = serverAddress(request.path, config.params)
  const isCutOff = !navigator.onLine
  let isUnwanted = false
  const givenUp = config.timeout?.then(() => (isUnwanted = true))
  const { signal, moved, answers, end } = patient(givenUp, config.patience)
  const sent = { ...headers(config), ...(request.key && keyOf(request.key)) }
  request.SI = session.SI
  request.sentAt = performance.now()
  const json = body instanceof FormData ? undefined : (request.json ??= JSON.stringify(body))
  try {
    const response =
      body instanceof FormData
        ? await sendForm(address, { headers: sent, body, signal, moved, progress: config.progress })
        : await fetch(address, {
            method: request.method,
            headers: json === undefined ? sent : { ...sent, 'Content-Type': 'application/json' },
            body: json,
            signal,
            keepalive: config.keepalive,
          })
    answers(response.headers.has('Content-Disposition'))
    if (response.ok && !isOurs(response)) throw new TypeError('Not our server')
    const file = await answeredFile(response)
    const text = file ? '' : await response.text()
    setOnline(!isUnanswered(response.status))
    const { status, headers: answered } = response
    let data: unknown = file
    const reply: Reply = {
      status,
      text,
      headers: answered,
      request,
      // Read when it is asked for: of a long list that hasn't changed the text alone is needed.
      get data() {
        return (data ??= readJson(text) ?? text)
      },
    }
    if (response.ok) return reply
    throw new FailedReply(reply)
  } catch (error) {
    if (error instanceof FailedReply) throw error
    if (!isUnwanted) setOnline(false)
    throw new FailedReply({ status: 0, data: undefined, request }, isCutOff ? 'notSent' : 'unknown')
  } finally {
    end()
  }
}

async function send(request: SentRequest): Promise<Reply> {
  try {
    const reply = await fetchReply(request)
    for (const interceptor of interceptors) interceptor.reply?.(reply)
    return reply
  } catch (failure) {
    if (!(failure instanceof FailedReply)) throw failure
    for (const interceptor of interceptors) {
      const held = interceptor.failure?.(failure, () => send(request))
      if (held) return held
    }
    throw failure
  }
}

/** What the server answered, where it did what was asked. */
function accepted<T>(reply: Reply): T {
  if ((reply.data as Answer | null)?.success === false) throw new FailedReply(reply)
  return reply.data as T
}

/** One server path. */
class AjaxRequest {
  private config: AjaxConfig
  private path: string

  constructor(path: string, config: AjaxConfig = {}) {
    this.path = path
    this.config = config
  }

  get = <T>() => this.plain<T>('GET')
  /** Whoever may have to send it once more herself gives it a `key`: then it is done once. */
  post = <T>(body?: unknown, key?: string) => this.plain<T>('POST', body, key)
  put = <T>(body?: unknown) => this.plain<T>('PUT', body)
  patch = <T>(body?: unknown) => this.plain<T>('PATCH', body)

  /**
   * A change that must neither get lost nor be made twice: it is sent until the server has answered, as long as the app is
   * open. Whoever comes back to it later keeps its `key`.
   */
  async change<T>(body?: unknown, options: { key?: string; method?: string } = {}): Promise<T> {
    const { key = makeid(), method = 'POST' } = options
    const request: SentRequest = { method, path: this.path, body, config: this.config, key, isHers: !this.config.quiet }
    const { UID } = session
    changing++
    if (!this.config.quiet) busy.value++
    try {
      return accepted<T>(
        await untilAnswered(() => send(request), {
          isOver: () => session.UID !== UID,
          isKept: Boolean(options.key),
        }),
      )
    } finally {
      changing--
      if (!this.config.quiet) busy.value--
    }
  }

  /** The same for the few that go by GET. */
  changeByGet = <T>() => this.change<T>(undefined, { method: 'GET' })

  /**
   * Answers at once with what the device has stored, and again with what the server says. It is stored for the path and its
   * body, or `storedAs` something else that still tells it from others.
   */
  getc = <T>(storedAs?: unknown) => this.cached<T>('GET', undefined, storedAs)
  /** The same for a request with a body. */
  postc = <T>(body?: unknown, storedAs = body) => this.cached<T>('POST', body, storedAs)

  /** What `getc` or `postc` would answer at once. */
  getStored = <T>(storedAs?: unknown) => replies.getItem<T>(this.nameOf(storedAs))
  /** Puts what is known by now in its place; nothing, for what is gone. */
  setStored(storedAs: unknown, answer: unknown) {
    const name = this.nameOf(storedAs)
    return answer === undefined ? replies.removeItem(name) : replies.setItem(name, answer)
  }

  private nameOf = (storedAs: unknown) => this.path + (JSON.stringify(storedAs) ?? '')

  private async plain<T>(method: string, body?: unknown, key?: string): Promise<T> {
    return accepted<T>(await this.reply(method, body, key))
  }

  private async reply(method: string, body: unknown, key?: string): Promise<Reply> {
    const changes = Number(method !== 'GET')
    changing += changes
    if (!this.config.quiet) busy.value++
    try {
      const { quiet, isHers = Boolean(key) && !quiet } = this.config
      return await send({ method, path: this.path, body, config: this.config, key, isHers })
    } finally {
      changing -= changes
      if (!this.config.quiet) busy.value--
    }
  }

  private cached<T>(method: string, body: unknown, storedAs: unknown): Answers<T> {
    const key = this.nameOf(storedAs)
    // The store of whoever asks: someone else may be signed in when the answer arrives.
    const store = replies
    let text = store.getText(key)
    let stored = readJson<T>(text)
    async function findLarge() {
      text = (await store.getLargeText(key)) ?? null
      stored = readJson<T>(text)
    }
    const finding = stored ? undefined : findLarge()
    const read = async () => {
      const reply = await this.reply(method, body)
      // Where the device may still find the same, nothing is read, built or written twice.
      await finding
      // The same object again tells the receiver that nothing changed.
      if (stored && reply.text === text) return stored
      const fresh = accepted<T>(reply)
      store.setTextLater(key, reply.text)
      return fresh
    }
    const { UID } = session
    async function readInTurn() {
      await finding
      return stored ? new Promise<T>(done => whenIdle(() => session.UID === UID && done(read()))) : read()
    }
    const fresh = this.config.canWait ? readInTurn() : read()
    // Where the device has answered, not everybody waits for it.
    fresh.catch(() => undefined)
    async function first() {
      await finding
      if (stored) asked.fresh = fresh
      return stored ?? fresh
    }
    const asked: Answers<T> = first()
    if (stored) asked.stored = stored
    return asked
  }
}

export const ajax = Object.assign((path: string, config?: AjaxConfig) => new AjaxRequest(path, config), {
  /** Requests under way that the busy indicator counts. */
  busy: readonly(busy),
  interceptors,

  getSI: () => session.SI,
  setSI: (id: string | null) => void (session.SI = id || null),
  setXSRF: (token: string) => void (session.XSRF = token),
  setCurrentQuorl: (quorlID: Id | undefined) => void (session.quorl = quorlID),
  /** Stored answers belong to this person from now on. */
  setUID(userID: Id | null) {
    session.UID = userID
    replies = localStorageCache(userID ? String(userID) : '')
  },
  getUID: () => session.UID,

  /** The address of a picture that the server fits into this size. */
  fitImage(file: string, width?: number, height?: number, border?: boolean): string {
    const ratio = window.devicePixelRatio || 1
    return [
      `${apiBase}components/default/ressourceServer/fitImage.php?`,
      width ? `width=${Math.round(width * ratio)}` : '',
      height ? `&height=${Math.round(height * ratio)}` : '',
      border === false ? '&border=0' : '',
      `&cut=1&zoom=1&file=${file.replace('?', '&')}`,
    ].join('')
  },
})
