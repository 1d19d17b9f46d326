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

/** Scrolls to the comment that the opened notification is about. */
export function useOpenedComment(comments: Ref<CommentRecord[]>, unfold: () => void, read: () => void) {
  const targetID = ref(commentOf(lastOpenedActivity()))
  events.on('openingActivity', ({ data }) => void (targetID.value = commentOf(data.ref)))
  let timer: ReturnType<typeof setTimeout> | undefined
  let scrolling: AbortController | undefined
  function stop() {
    clearTimeout(timer)
    scrolling?.abort()
  }
  onScopeDispose(stop)

  watch(
    [comments, targetID],
    async () => {
      const id = targetID.value
      if (!id || !comments.value.some(one => sameId(one.ID, id))) return
      targetID.value = undefined
      unfold()
      await nextTick()
      stop()
      const findElement = () => document.getElementById(`comment_${id}`)
      scrolling = keepInPlace(findElement, comment => comment.scrollIntoView({ block: 'center' }))
      timer = setTimeout(read, highlightMs)
    },
    { immediate: true, flush: 'post' },
  )
}
