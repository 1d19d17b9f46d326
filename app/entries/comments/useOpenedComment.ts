import { events } from '@/core/events.ts'
import { lastOpenedActivity } from '@/core/links/openActivity.ts'
import { sameId } from '@/core/text.ts'
import type { CommentRecord } from '@api/entries/comments.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { nextTick, onScopeDispose, ref, watch, type Ref } from 'vue'
import { keepInPlace } from './keepScrollPosition.ts'

const commentOf = (item: ItemRef | undefined) => /^#comment_(\d+)$/.exec(item?.info?.scrollTo ?? '')?.[1]

/** How long the comment stays highlighted, in milliseconds. */
const highlightMs = 5000

/**
 * Scrolls to the comment that the opened notification is about, and highlights it for a while. `unfold` renders all
 * comments, and `read` removes the highlighting.
 */
export function useOpenedComment(comments: Ref<CommentRecord[]>, unfold: () => void, read: () => void) {
  const targetID = ref(commentOf(lastOpenedActivity()))
  events.on('openingActivity', ({ data }) => void (targetID.value = commentOf(data.ref)))
  let highlightTimer: ReturnType<typeof setTimeout> | undefined
  let scrolling: AbortController | undefined
  function stop() {
    clearTimeout(highlightTimer)
    scrolling?.abort()
  }
  onScopeDispose(stop)

  async function showTarget() {
    const commentID = targetID.value
    const isLoaded = comments.value.some(({ ID }) => sameId(ID, commentID))
    if (!commentID || !isLoaded) return
    // Scroll only once, not after each reload.
    targetID.value = undefined
    unfold()
    await nextTick()
    stop()
    const findElement = () => document.getElementById(`comment_${commentID}`)
    scrolling = keepInPlace(findElement, comment => comment.scrollIntoView({ block: 'center' }))
    highlightTimer = setTimeout(read, highlightMs)
  }
  watch([comments, targetID], showTarget, { immediate: true, flush: 'post' })
}
