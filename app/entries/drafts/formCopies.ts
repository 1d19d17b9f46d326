import { events } from '@/core/events.ts'
import type { Asking } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isOnline } from '@/core/requests/network.ts'
import { isOffline, isPassing } from '@/core/requests/refusal.ts'
import { user } from '@/core/session/user.ts'
import { fileStore, type KeptFile } from '@/core/waiting/fileStore.ts'
import { personalLog } from '@/core/waiting/personalLog.ts'
import { sameId } from '@/core/text.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import { shallowReactive, shallowRef, watch } from 'vue'
import { templates } from '../templates/templates.ts'
import { tellAsker } from './asking.ts'
import type { Begun } from './begun.ts'
import type { KeptUploads } from './formFiles.ts'
import type { KnownDraft } from './useDraft.ts'

/** What stands in a form, as far as its draft on the server lacks it. */
export interface FormContent extends Begun {
  values: object
  uploads: KeptUploads
  /** Those that are not on the server yet. */
  files: KeptFile[]
  /** From where somebody came to write it. */
  subject?: unknown
  /** Where the content comes from. */
  template?: TemplateRecord
}

/** A form that somebody has begun and neither sent nor put away. */
export interface FormCopy extends KnownDraft {
  /** Under this key its entry is made, so that it is made once. */
  key: string
  /** The address of the form, by which it opens again. */
  address: string
  word: string
  title: string
  quorlID: Id
  /** For which it is written. */
  asking?: Asking
  /** In milliseconds. */
  time: number
  content?: FormContent
  /** It was to be sent where there was no connection. */
  isToSend?: boolean
  /** On its way; nobody knows yet whether it has arrived. */
  sent?: { path: string; body: object }
}

export const copiedFiles = fileStore('formFiles')

const log = personalLog(
  'forms',
  { copies: [] as FormCopy[] },
  copiedFiles.neededBy(({ copies }) => copies.flatMap(({ content }) => content?.files ?? [])),
)

/** Says no more than this draft. What is on its way is told of when it has arrived. */
const isDraft = (draftID: Id) => (one: FormCopy) => !one.content && !one.sent && sameId(one.draftID, draftID)
const without = (copies: FormCopy[], key: string) => copies.filter(one => one.key !== key)
/** Open in this page, or being finished by it. */
const held = shallowReactive(new Set<string>())
const releases = new Map<string, () => void>()
/** The locks of those that are open in other tabs, as far as the browser tells. */
const elsewhere = shallowReactive(new Set<string>())
const lockOf = (key: string) => `form ${key}`
async function lookElsewhere() {
  const own = [...held].map(lockOf)
  const found = await navigator.locks?.query()
  for (const { name = '' } of found?.held ?? []) {
    if (own.includes(name) || elsewhere.has(name)) continue
    elsewhere.add(name)
    // It is free again, if only since the page that had it is the one that was reloaded.
    void navigator.locks.request(name, () => void elsewhere.delete(name))
  }
}
const isOpen = ({ key }: FormCopy) => held.has(key) || elsewhere.has(lockOf(key))

const arrived = shallowRef<FormCopy>()

/** The app ended before the answer came: the same request tells whether it had arrived. */
async function finish(copy: FormCopy) {
  const { key, sent, asking } = copy
  if (!sent || isOpen(copy)) return
  held.add(key)
  try {
    const saved = await ajax(sent.path, { quiet: true }).change<Answer>(sent.body, { key })
    if (asking) void tellAsker(asking, saved)
    formCopies.forget(key)
    arrived.value = copy
  } catch (failure) {
    // Its author sees in the form what was wrong with it.
    if (!isOffline(failure) && !isPassing(failure)) formCopies.change(key, { sent: undefined, isToSend: true })
  } finally {
    held.delete(key)
  }
}

/** What one person has written into forms on this device, and the server doesn't have. */
export const formCopies = {
  get all() {
    return log.value.copies
  },
  /** Those that no form has open. */
  get waiting() {
    return log.value.copies.filter(copy => !isOpen(copy))
  },
  isKept: log.isKept,
  /** The latest that was still on its way when the app ended: nobody has told its author that it is there. */
  arrived,
  lookElsewhere,
  start() {
    async function open() {
      await lookElsewhere()
      if (isOnline.value) log.value.copies.forEach(copy => void finish(copy))
    }
    if (user.isLoggedIn()) void open()
    events.on('loginComplete', open)
    watch(isOnline, open)
    watch(() => log.value, lookElsewhere)
  },
  hold(key: string) {
    held.add(key)
    void navigator.locks?.request(lockOf(key), () =>
      held.has(key) ? new Promise<void>(done => void releases.set(key, done)) : undefined,
    )
  },
  release(key: string) {
    held.delete(key)
    releases.get(key)?.()
    releases.delete(key)
  },
  /** Nobody goes on with a draft that she has just sent. */
  isSent: (draftID: Id) => log.value.copies.some(one => one.sent && sameId(one.draftID, draftID)),
  find: (key: string | undefined) => log.value.copies.find(one => one.key === key),
  put: (copy: FormCopy) =>
    log.change(({ copies }) => ({
      copies: [...without(copies, copy.key), JSON.parse(JSON.stringify(copy)) as FormCopy],
    })),
  change: (key: string, changes: Partial<FormCopy>) =>
    log.change(({ copies }) => ({ copies: copies.map(one => (one.key === key ? { ...one, ...changes } : one)) })),
  forget(key: string) {
    if (formCopies.find(key)) log.change(({ copies }) => ({ copies: without(copies, key) }))
  },
  /** She has given it up, also as a draft. */
  async discard(copy: FormCopy) {
    if (copy.draftID) await templates.deleteDraft(copy)
    formCopies.forget(copy.key)
  },
  /** This draft is open now: nobody has to offer the same words beside it. Tells whether they were to be sent. */
  takeOver(draftID: Id): boolean {
    const same = formCopies.waiting.filter(isDraft(draftID))
    same.forEach(({ key }) => formCopies.forget(key))
    return same.some(({ isToSend }) => isToSend)
  },
  /** What was to be sent of a draft is gone with it. */
  forgetDraft: (draftID: Id) => log.value.copies.filter(isDraft(draftID)).forEach(({ key }) => formCopies.forget(key)),
}
