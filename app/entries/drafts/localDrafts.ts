import { events } from '@/core/events.ts'
import type { IntentOrigin } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isOnline } from '@/core/requests/network.ts'
import { isNetworkError, isTemporary } from '@/core/requests/errors.ts'
import { user } from '@/core/session/user.ts'
import { createFileStore, type PendingFile } from '@/core/offline/fileStore.ts'
import { createUserStore } from '@/core/offline/userStore.ts'
import { sameId } from '@/core/text.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import { shallowReactive, shallowRef, watch } from 'vue'
import { templates } from '../templates/templates.ts'
import { linkToOrigin } from './createdEntries.ts'
import type { DraftChanges } from './draftChanges.ts'
import type { StoredUploads } from './formFiles.ts'
import type { DraftRef } from './useDraft.ts'

/** The content of a form. It is stored on this device only while it differs from the draft on the server. */
export interface FormContent extends DraftChanges {
  values: object
  uploads: StoredUploads
  /** Files that aren't uploaded yet. */
  files: PendingFile[]
  /** The entry from which this one is created. Saving the new entry links the two. */
  subject?: unknown
  /** The template that the content comes from. */
  template?: TemplateRecord
}

/** A draft on this device: a form that was neither sent nor discarded. */
export interface LocalDraft extends DraftRef {
  /** Idempotency key: the entry is created only once. */
  key: string
  /** The address that opens the form again. */
  address: string
  word: string
  title: string
  quorlID: Id
  /** The checklist question or the entry for which this one is created. */
  asking?: IntentOrigin
  /** Unix milliseconds of the last change. */
  time: number
  content?: FormContent
  /** Whether the user wanted to send it, but couldn't, for example offline. Once online, they are asked to send it. */
  isToSend?: boolean
  /**
   * The request, while the draft is being sent. It is repeated after a restart of the app, since it may not have
   * reached the server.
   */
  sent?: { path: string; body: object }
}

export const draftFiles = createFileStore('formFiles')

const store = createUserStore(
  'forms',
  { copies: [] as LocalDraft[] },
  draftFiles.cleanUpHooks(({ copies }) => copies.flatMap(({ content }) => content?.files ?? [])),
)

/**
 * Whether this is only a reference to a draft on the server, without newer content. Drafts that are being sent don't
 * count: they stay until the user is told that they have arrived.
 */
const isReferenceTo = (draftID: Id, draft: LocalDraft) =>
  !draft.content && !draft.sent && sameId(draft.draftID, draftID)
const without = (copies: LocalDraft[], key: string) => copies.filter(copy => copy.key !== key)
/** Keys of the drafts whose forms are open in this tab, or that this tab is just sending. */
const heldKeys = shallowReactive(new Set<string>())
const releases = new Map<string, () => void>()
/** Locks of drafts that are open in other tabs, if the browser supports that. */
const lockedElsewhere = shallowReactive(new Set<string>())
const lockOf = (key: string) => `form ${key}`
/** Finds out which drafts are open in other tabs, and notices when these forms are closed. */
async function findOtherLocks() {
  const ownLocks = [...heldKeys].map(lockOf)
  const currentLocks = await navigator.locks?.query()
  for (const { name = '' } of currentLocks?.held ?? []) {
    const isKnown = ownLocks.includes(name) || lockedElsewhere.has(name)
    if (isKnown) continue
    lockedElsewhere.add(name)
    // The browser grants this lock once the other tab has closed the form. That tab may also be this one before a
    // reload.
    void navigator.locks.request(name, () => void lockedElsewhere.delete(name))
  }
}
const isOpen = ({ key }: LocalDraft) => heldKeys.has(key) || lockedElsewhere.has(lockOf(key))

const arrived = shallowRef<LocalDraft>()

/**
 * Repeats the request for a draft if the app was closed before the server responded. It has the same idempotency key.
 */
async function resend(copy: LocalDraft) {
  const { key, sent, asking } = copy
  if (!sent || isOpen(copy)) return
  heldKeys.add(key)
  try {
    const saved = await ajax(sent.path, { quiet: true }).change<Answer>(sent.body, { key })
    if (asking) void linkToOrigin(asking, saved)
    localDrafts.forget(key)
    arrived.value = copy
  } catch (failure) {
    const isRejected = !isNetworkError(failure) && !isTemporary(failure)
    // Keep a rejected draft as unsent, so that its author opens the form and sees the error.
    if (isRejected) localDrafts.change(key, { sent: undefined, isToSend: true })
  } finally {
    heldKeys.delete(key)
  }
}

/** The user's drafts on this device. */
export const localDrafts = {
  get all() {
    return store.value.copies
  },
  /** Drafts whose forms are not open. */
  get waiting() {
    return store.value.copies.filter(copy => !isOpen(copy))
  },
  isStored: store.isStored,
  /** The last draft that was sent after a restart, so that its author can be informed. */
  arrived,
  findOtherLocks,
  start() {
    async function open() {
      await findOtherLocks()
      if (isOnline.value) store.value.copies.forEach(copy => void resend(copy))
    }
    if (user.isLoggedIn()) void open()
    events.on('loginComplete', open)
    watch(isOnline, open)
    watch(() => store.value, findOtherLocks)
  },
  /** Locks a draft while its form is open, so that other tabs don't offer it. */
  hold(key: string) {
    heldKeys.add(key)
    void navigator.locks?.request(lockOf(key), () => {
      // The form may have been closed before the browser has granted the lock.
      if (!heldKeys.has(key)) return undefined
      // The browser releases the lock when this promise resolves.
      return new Promise<void>(release => void releases.set(key, release))
    })
  },
  release(key: string) {
    heldKeys.delete(key)
    releases.get(key)?.()
    releases.delete(key)
  },
  /** Whether this draft is being sent. Then it is no longer listed, and can't be opened. */
  isSent: (draftID: Id) => store.value.copies.some(one => one.sent && sameId(one.draftID, draftID)),
  find: (key: string | undefined) => store.value.copies.find(one => one.key === key),
  put: (copy: LocalDraft) =>
    store.change(({ copies }) => ({
      copies: [...without(copies, copy.key), JSON.parse(JSON.stringify(copy)) as LocalDraft],
    })),
  change: (key: string, changes: Partial<LocalDraft>) =>
    store.change(({ copies }) => ({ copies: copies.map(one => (one.key === key ? { ...one, ...changes } : one)) })),
  forget(key: string) {
    if (localDrafts.find(key)) store.change(({ copies }) => ({ copies: without(copies, key) }))
  },
  /** Discards a draft here and on the server. */
  async discard(copy: LocalDraft) {
    if (copy.draftID) await templates.deleteDraft(copy)
    localDrafts.forget(copy.key)
  },
  /**
   * Call this when a draft on the server was opened. Removes the references to it, since the open form stores its own.
   * Returns whether the user wanted to send the draft.
   */
  takeOver(draftID: Id): boolean {
    const references = localDrafts.waiting.filter(draft => isReferenceTo(draftID, draft))
    for (const { key } of references) localDrafts.forget(key)
    return references.some(({ isToSend }) => isToSend)
  },
  /** Removes the references to a draft that was deleted on the server. */
  forgetDraft(draftID: Id) {
    const references = store.value.copies.filter(draft => isReferenceTo(draftID, draft))
    for (const { key } of references) localDrafts.forget(key)
  },
}
