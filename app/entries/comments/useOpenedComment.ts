import { events } from '@/core/events.ts'
import { lastOpenedActivity } from '@/core/openActivity.ts'
import { sameId } from '@/core/text.ts'
import type { CommentRecord } from '@api/comments.ts'
import type { ItemRef } from '@api/notifications.ts'
import { nextTick, onScopeDispose, ref, watch, type Ref } from 'vue'

const commentOf = (item: ItemRef | undefined) => /^#comment_(\d+)$/.exec(item?.info?.scrollTo ?? '')?.[1]

/** Long enough to see which comment it was. */
const readingTime = 5000

/** What people scroll with. */
const ownMoves = ['wheel', 'pointerdown', 'keydown']
/** By then the screen has found its form. */
const settlingTime = 2000

/**
 * Shows a comment and keeps it in sight, unless the person moves on by herself: what stands above it is drawn in steps,
 * and a panel that closes puts the page back to where it was.
 */
function keepInSight(id: string) {
  const end = new AbortController()
  const { signal } = end
  const show = () => document.getElementById(`comment_${id}`)?.scrollIntoView({ block: 'center' })
  const sizes = new ResizeObserver(show)
  for (let one = document.getElementById(`comment_${id}`); one; one = one.parentElement) sizes.observe(one)
  signal.addEventListener('abort', () => sizes.disconnect())
  window.addEventListener('scroll', show, { signal })
  for (const move of ownMoves) window.addEventListener(move, () => end.abort(), { signal, passive: true })
  setTimeout(() => end.abort(), settlingTime)
  return end
}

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
      inSight = keepInSight(id)
      timer = setTimeout(read, readingTime)
    },
    { immediate: true, flush: 'post' },
  )
}
