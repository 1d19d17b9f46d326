import { user } from '@/core/session/user.ts'
import { includesId } from '@/core/text.ts'
import type { CommentPool, CommentRecord, CommentThread } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import {
  commentRows,
  hiddenCount,
  isBy,
  newAfter,
  missingIn,
  threadOf,
  withSent,
  type WritingPosition,
} from './commentRows.ts'

interface ThreadSource {
  pool: () => CommentPool | undefined
  type: CommentThread['type']
  previousReadTime: () => number | false | undefined
  writing: () => WritingPosition | undefined
  /** Called when the user has seen new comments. */
  read: (allRead: boolean) => void
}

/** Returns the visible rows of a comment thread, with the oldest ones collapsed, and which comments are new. */
export function useThread({ pool, type, previousReadTime, writing, read }: ThreadSource) {
  const thread = computed(() => threadOf(pool(), type))
  /** The comments of the loaded entry. */
  const stored = computed(() => Object.values(thread.value?.comments ?? {}))
  const { sent, showSent } = useSentComments(stored)
  const removed = ref<Id[]>([])
  const shown = computed(() => {
    const isRemoved = (comment: CommentRecord) => includesId(removed.value, comment.ID)
    return withSent(stored.value, sent.value).filter(comment => !isRemoved(comment))
  })
  const rows = computed(() => commentRows(shown.value, writing()))

  const showAll = ref(type === 'BOT')
  const hidden = ref<number>()
  watch(
    [pool, writing],
    () => {
      if (!thread.value) return
      const count = hiddenCount(rows.value, previousReadTime(), writing())
      // Visible rows never collapse while the user reads.
      hidden.value = Math.min(hidden.value ?? count, count)
    },
    { immediate: true },
  )

  return {
    thread,
    stored,
    shown,
    rows,
    showSent,
    removed,
    showAll,
    collapsedCount: computed(() => (showAll.value ? 0 : (hidden.value ?? 0))),
    ...useNewComments(stored, { pool, previousReadTime, read }),
  }
}

/**
 * Comments that the user has sent, but that the loaded entry doesn't contain yet. Once it does, they are removed here,
 * so that they don't reappear after being deleted.
 */
function useSentComments(stored: Ref<CommentRecord[]>) {
  const sent = shallowRef<CommentRecord[]>([])
  watch(stored, comments => {
    sent.value = missingIn(comments, sent.value)
  })
  function showSent(comment: CommentRecord) {
    const updatedComments = withSent(sent.value, [comment])
    sent.value = missingIn(stored.value, updatedComments)
  }
  return { sent, showSent }
}

/** Returns which comments are new, until the user has seen them. */
function useNewComments(
  stored: Ref<CommentRecord[]>,
  { pool, previousReadTime, read }: Pick<ThreadSource, 'pool' | 'previousReadTime' | 'read'>,
) {
  /** Later comments were new when the user opened the entry. */
  const newSince = ref(0)
  /** Creation time of the last comment that the user has seen since. */
  const seenUntil = ref(0)
  const isLoaded = () => Boolean(pool())
  watch([previousReadTime, isLoaded], ([time]) => (newSince.value = newAfter(stored.value, time)), { immediate: true })

  function isNew(comment: CommentRecord): boolean {
    const isUnseen = comment.createTime > Math.max(newSince.value, seenUntil.value)
    return isUnseen && !isBy(comment, user.get()?.ID)
  }
  /** Marks new comments as read: all of them, or only those up to `lastSeen`. */
  function removeHighlighting(lastSeen?: CommentRecord) {
    const newComments = stored.value.filter(isNew)
    if (!newComments.length) return
    if (lastSeen && !isNew(lastSeen)) return
    seenUntil.value = lastSeen?.createTime ?? Math.max(...newComments.map(({ createTime }) => createTime))
    const isAllRead = !stored.value.some(isNew)
    read(isAllRead)
  }
  return { isNew, removeHighlighting }
}
