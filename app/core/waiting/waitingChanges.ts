import type { UploadTicket } from '@api/entries/attachments.ts'
import { shallowReactive, watch } from 'vue'
import { makeid } from '../random.ts'
import { fileStore, type KeptFile } from './fileStore.ts'
import { personalLog } from './personalLog.ts'
import { toSeconds } from '../time/dateTexts.ts'
import { ajax } from '../requests/ajax.ts'
import { isOnline } from '../requests/network.ts'
import { outbox, type Attempt } from './outbox.ts'
import { failureText, isOffline, isPassing } from '../requests/refusal.ts'
import type { FailedReply } from '../requests/reply.ts'

/** Files that a change takes along under their ticket, and how many of them the server has by now. */
export interface WaitingFiles {
  path: string
  subject: Record<string, unknown>
  kept: KeptFile[]
  ticket?: UploadTicket
  uploaded?: number
  /** What is meant to be under its ticket, by the server's numbers, where its form had some there already. */
  shown?: number[]
}

/** What somebody does on a round, such as a charge or a step of a room: it is done once the server has it. */
export interface WaitingChange {
  key: string
  path: string
  /** With the time of her tap, as `createTime`. */
  body: object
  /** In words, for her who did it. What she has typed is among them. */
  title: string
  /** The room or machine on whose page it shows until then, such as "asset 7". */
  about: string
  /** What it is done with, where that has several pages. */
  thing?: string
  /** The checklists whose answers leave before it. */
  after?: string[]
  files?: WaitingFiles
  /** The next step on its page: whoever takes it has seen why a former one was refused. */
  isStep?: boolean
  /** Where it is done anew when it no longer fits what is there. */
  formUrl?: string
  /** Why the server didn't take it. */
  refusal?: string
  /** Sent as it is, it never will be taken. */
  isOutdated?: boolean
}

type Wish = Omit<WaitingChange, 'key'>

/** A screen that waits for the answer, and for how long at most. */
interface Asker {
  answer(reply: unknown): void
  refuse(failure: unknown): void
}
const patience = 6_000
const askers = shallowReactive(new Map<string, Asker>())
function takeAsker(key: string) {
  const asker = askers.get(key)
  askers.delete(key)
  return asker
}
/** Its screen waits no longer. */
const goAlone = (key: string) => takeAsker(key)?.answer(undefined)

/** A step that the server has taken, and since when it holds there. */
interface TakenStep extends Pick<WaitingChange, 'about' | 'body'> {
  since: number
}
const mostTaken = 100

export const waitingFiles = fileStore('waitingFiles')
const log = personalLog(
  'waitingChanges',
  { changes: [] as WaitingChange[], taken: [] as TakenStep[] },
  waitingFiles.neededBy(({ changes }) => changes.flatMap(({ files }) => files?.kept ?? [])),
)
/** Gets no reply where it was refused. */
type Listener = (sent: WaitingChange, reply?: unknown) => void
const listeners = new Set<Listener>()

const readers = new Set<() => unknown>()
/** What arrives within so many milliseconds is read together. */
const together = 300
let timer: ReturnType<typeof setTimeout> | undefined
function readSoon() {
  timer ??= setTimeout(() => {
    timer = undefined
    for (const read of [...readers]) void read()
  }, together)
}

const edit = (change: (all: WaitingChange[]) => WaitingChange[]) =>
  log.change(({ changes, taken }) => ({ changes: change(changes), taken }))
const waiting = () => log.value.changes.filter(({ refusal }) => !refusal)
const isWaiting = (key: string) => waiting().some(one => one.key === key)
/** Its author may do so in another tab, too. */
const givenUp = (key: string) =>
  new Promise<void>(done =>
    watch(
      () => isWaiting(key),
      () => done(),
      { once: true },
    ),
  )
const remove = ({ key }: WaitingChange) => edit(all => all.filter(one => one.key !== key))

function take({ key, about, body }: WaitingChange, { since }: { since?: number }) {
  const step = since === undefined ? [] : [{ about, body, since }]
  log.change(({ changes, taken }) => ({
    changes: changes.filter(one => one.key !== key),
    taken: [...taken, ...step].slice(-mostTaken),
  }))
}

/** Brings the answers of a checklist to the server; nothing leaves before somebody has said how. */
let sendAnswers: ((place: string) => Promise<boolean>) | undefined
type SendFiles = (
  files: WaitingFiles,
  note: (files: WaitingFiles) => void,
  key: string,
  givenUp: Promise<void>,
) => Promise<UploadTicket>
/** Brings files there, and notes how far they have got. */
let sendFiles: SendFiles | undefined

async function isFirst({ after = [] }: WaitingChange) {
  for (const place of after) if (!(await sendAnswers!(place))) return false
  return true
}

const refuse = ({ key }: WaitingChange, failure: FailedReply) =>
  edit(all =>
    all.map(one =>
      one.key === key ? { ...one, refusal: failureText(failure), isOutdated: failure.status === 409 } : one,
    ),
  )

async function sendOne(next: WaitingChange): Promise<Attempt> {
  let asker: Asker | undefined
  let reply: object | undefined
  const note = (files: WaitingFiles) => edit(all => all.map(one => (one.key === next.key ? { ...one, files } : one)))
  try {
    const ticket = next.files && (await sendFiles!(next.files, note, next.key, givenUp(next.key)))
    if (!isWaiting(next.key)) return 'gone'
    const body = { ...next.body, ...(ticket && { ticket }) }
    // Whoever waits for her answer waits for those before it, too.
    reply = await ajax(next.path, { quiet: !askers.size }).post<object>(body, next.key)
    asker = takeAsker(next.key)
    take(next, reply)
    asker?.answer(reply)
  } catch (failure) {
    // One film may break the connection each time, where other photos get through.
    if (isOffline(failure) || isPassing(failure)) return next.files ? 'held up' : 'offline'
    asker = takeAsker(next.key)
    if (asker) remove(next)
    else refuse(next, failure as FailedReply)
    // What the server had agreed to there holds no longer.
    log.change(one => ({ ...one, taken: one.taken.filter(({ about }) => about !== next.about) }))
    asker?.refuse(failure)
  }
  if (!asker) {
    for (const listener of [...listeners]) listener(next, reply)
    readSoon()
  }
  return 'gone'
}

const line = (name: string, isOwn: (change: WaitingChange) => boolean) =>
  outbox<WaitingChange>({
    name,
    log: { isOurs: () => Boolean(sendAnswers) && log.isOurs() },
    waiting,
    thingOf: ({ thing, about }) => thing ?? about,
    isOwn,
    async attempt(next) {
      const outcome = (await isFirst(next)) ? await sendOne(next) : 'held up'
      if (outcome === 'offline' || !isOnline.value) [...askers.keys()].forEach(goAlone)
      // What is done with the same thing may wait for it in the other line.
      else if (outcome === 'gone') lines.forEach(({ goOn }) => goOn())
      return outcome
    },
  })
/** Photos take minutes on one bar, or don't get through at all, where all else does. */
const lines = [line('waitingChanges', ({ files }) => !files), line('waitingFiles', ({ files }) => Boolean(files))]
const send = () => Promise.all(lines.map(line => line.send()))

function put(wish: Wish): string {
  const key = makeid()
  const body = { ...wish.body, createTime: toSeconds(new Date()) }
  const isOver = ({ about, refusal }: WaitingChange) => wish.isStep && refusal && about === wish.about
  edit(all => [...all.filter(one => !isOver(one)), { ...wish, body, key }])
  return key
}

/**
 * They are on the device before anything is sent, leave in their order, each under its own key, and stay until the server
 * has taken or refused them. Screens show what was read last with these on top, those of rooms and machines also with what
 * was taken since. A refusal is told where somebody waits for the answer, else on every screen.
 *
 * Answers to checklists keep to the same rules in a log of their own, `answerLog.ts`: they take each other's place, and
 * are shown and refused by item.
 */
export const waitingChanges = {
  get waiting() {
    return waiting()
  },
  get refused() {
    return log.value.changes.filter(({ refusal }) => refusal)
  },
  /** Those of a page that none of its screens waits for any more. */
  about: (name: string) => waiting().filter(({ key, about }) => about === name && !askers.has(key)),
  /** What the server has agreed to last, so that a page that opens from the device isn't behind. */
  taken: (name: string) => log.value.taken.filter(({ about }) => about === name),
  isKept: log.isKept,
  start(answers: typeof sendAnswers, files?: typeof sendFiles) {
    sendAnswers = answers
    sendFiles = files
    lines.forEach(line => line.start())
  },
  add(wish: Wish) {
    put(wish)
    void send()
  },
  /** The same for a screen that wants the answer: it gets none when that takes longer, and the change goes on alone. */
  async ask<Reply>(wish: Wish): Promise<Reply | undefined> {
    const key = put(wish)
    const timer = setTimeout(goAlone, patience, key)
    try {
      return await new Promise<Reply | undefined>((answer, refuse) => {
        askers.set(key, { answer: answer as Asker['answer'], refuse })
        void send()
      })
    } finally {
      clearTimeout(timer)
    }
  },
  /** None of a page's screens waits any more: others hear what becomes of it. */
  leave(name: string) {
    for (const { key, about } of waiting()) if (about === name) goAlone(key)
  },
  send,
  retry(refused: WaitingChange) {
    edit(all => all.map(one => (one.key === refused.key ? { ...one, refusal: undefined } : one)))
    void send()
  },
  /** Its author has seen why it was refused, or no longer waits for its files. What was done after it can go now. */
  forget(change: WaitingChange) {
    remove(change)
    void send()
  },
  /** Hears of each that the server has judged and no screen has waited for; ends when the returned function is called. */
  onJudged(listener: Listener) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  /** Reads anew what they have changed, once for many of them; ends likewise. */
  readAfter(read: () => unknown) {
    readers.add(read)
    return () => void readers.delete(read)
  },
}
