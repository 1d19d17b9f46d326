import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { CommentPool, CommentRecord, CommentThread } from '@api/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, ref, shallowRef, watch } from 'vue'
import { arrivalOf, commentRows, hiddenCount, isBy, isEcho, newAfter, threadOf, withSent } from './commentRows.ts'

interface ThreadSource {
  pool: () => CommentPool | undefined
  type: CommentThread['type']
  previousReadTime: () => number | false | undefined
  /** The comment to which an answer is being written. */
  answered: () => Id | undefined
  /** New comments have been seen. */
  read: (allRead: boolean) => void
}

/** Between this comment and the next that the server will know. */
const justAfter = (ID: number) => (ID + Math.floor(ID) + 1) / 2

/** What one reads of a thread: its rows with the oldest folded away, and which comments are new. */
export function useThread({ pool, type, previousReadTime, answered, read }: ThreadSource) {
  const thread = computed(() => threadOf(pool(), type))
  const stored = computed(() => Object.values(thread.value?.comments ?? {}))

  /** What the server has taken and the entry doesn't show yet, in its order. */
  const sent = shallowRef<CommentRecord[]>([])
  /** Under which key a comment was first shown: a menu that is open on it stays open when the server's record comes. */
  const firstKeys = new Map<Id, Id>()
  const keyOf = (one: CommentRecord) => firstKeys.get(one.ID) ?? (isEcho(one) ? one.createTime : one.ID)
  let arrived = 0
  /** Once it has come it must not come back when it is deleted. */
  function showUntilThere(all: CommentRecord[]) {
    let before = arrived
    sent.value = all.flatMap(one => {
      // Each has a record of its own, newer than those of the ones before.
      const shown = isEcho(one) && Number(one.ID) <= before ? { ...one, ID: justAfter(before) } : one
      const arrival = arrivalOf(shown, stored.value)
      if (isEcho(one)) before = Number((arrival ?? shown).ID)
      if (!arrival) return shown
      if (isEcho(one)) {
        // Where the entry was faster than the answer, it is shown under its own key already.
        if (sent.value.includes(one)) firstKeys.set(arrival.ID, keyOf(one))
        arrived = before
      }
      return []
    })
  }
  watch(stored, () => showUntilThere(sent.value))
  const removed = ref<Id[]>([])
  const rows = computed(() =>
    commentRows(
      sent.value.reduce(withSent, stored.value).filter(one => !removed.value.some(id => sameId(id, one.ID))),
      answered(),
    ),
  )

  const showAll = ref(type === 'BOT')
  const hidden = ref<number>()
  watch(
    pool,
    () => {
      if (!thread.value) return
      const count = hiddenCount(rows.value, previousReadTime())
      // What is shown doesn't fold away while one reads.
      hidden.value = Math.min(hidden.value ?? count, count)
    },
    { immediate: true },
  )

  const seenUntil = ref(0)
  const newSince = computed(() => newAfter(stored.value, previousReadTime()))
  const isNew = (comment: CommentRecord) =>
    newSince.value !== undefined &&
    comment.createTime > Math.max(newSince.value, seenUntil.value) &&
    !isBy(comment, user.get()?.ID)

  return {
    thread,
    stored,
    rows,
    keyOf,
    showSent: (comment: CommentRecord) => showUntilThere([...sent.value, comment]),
    removed,
    showAll,
    folded: computed(() => (showAll.value ? 0 : (hidden.value ?? 0))),
    isNew,
    /** All up to this comment, or all there are, have been read. */
    removeHighlighting(comment?: CommentRecord) {
      const fresh = stored.value.filter(isNew)
      if (!fresh.length || (comment && !isNew(comment))) return
      seenUntil.value = comment?.createTime ?? Math.max(...fresh.map(one => one.createTime))
      read(!stored.value.some(isNew))
    },
  }
}
