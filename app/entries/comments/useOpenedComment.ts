import { events } from '@/core/events.ts'
import { lastOpenedActivity } from '@/core/links/openActivity.ts'
import { sameId } from '@/core/text.ts'
import type { CommentRecord } from '@api/entries/comments.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { nextTick, onScopeDispose, ref, watch, type Ref } from 'vue'
import { keepInPlace } from './keepInPlace.ts'

const commentOf = (item: ItemRef | undefined) => /^#comment_(\d+)$/.exec(item?.info?.scrollTo ?? '')?.[1]

/** Long enough to see which comment it was. */
const readingTime = 5000

/** Leads whoever came by a notification to the comment that it told of. */
export function useOpenedComment(comments: Ref<CommentRecord[]>, unfold: () => void, read: () => void) {
  const wanted = ref(commentOf(lastOpenedActivity()))
  events.on('openingActivity', ({ data }) => void (wanted.value = commentOf(data.ref)))
  let timer: ReturnType<typeof setTimeout> | undefined
  let inSight: AbortController | undefined
  function letGo() {
    clearTimeout(timer)
    inSight?.abort()
  }
  onScopeDispose(letGo)

  watch(
    [comments, wanted],
    async () => {
      const id = wanted.value
      if (!id || !comments.value.some(one => sameId(one.ID, id))) return
      wanted.value = undefined
      unfold()
      await nextTick()
      letGo()
      const place = () => document.getElementById(`comment_${id}`)
      inSight = keepInPlace(place, comment => comment.scrollIntoView({ block: 'center' }))
      timer = setTimeout(read, readingTime)
    },
    { immediate: true, flush: 'post' },
  )
}
