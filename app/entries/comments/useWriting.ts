import { people } from '@/core/people/people.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { CommentRecord } from '@api/entries/comments.ts'
import { watch, type Ref, type ShallowRef } from 'vue'
import { isBy, type WritingPlace } from './commentRows.ts'
import type { CommentApi } from './commentsApi.ts'
import { mentionOf } from './commentText.ts'

export interface Writing extends WritingPlace {
  start?: string
  autofocus?: boolean
}

interface Place {
  comments: Readonly<Ref<CommentRecord[]>>
  api: () => CommentApi
  /** The form that is open among the comments. */
  form: () => { isUnsaved(): boolean; clear(): void } | undefined
  /** Somebody begins to change a comment; she may have done so on another device since it was read. */
  editing(): void
  ended(): void
}

const placeOf = ({ edited, reply, start }: Writing) => [edited?.ID, reply, start].join()

const mayDiscard = ({ edited }: Writing) =>
  confirmModal.ask({
    headline: lang.t('Unsaved comment', 'comments'),
    text: edited
      ? lang.t('You have another unsaved comment. Do you really want to discard it?', 'comments')
      : lang.t(
          'You have an other unsaved comment. Do you really want to start replying and discard your current comment?',
          'comments',
        ),
    yes: lang.t('Discard', 'home'),
    danger: true,
  })

/** Opens the form for an answer or a change: one at a time, and again by itself what was left half written. */
export function useWriting(active: ShallowRef<Writing | undefined>, place: Place) {
  const { comments, api, form, editing, ended } = place

  /** The next takes the place of what is open, and of what was written there. */
  async function write(next: Writing) {
    const open = form()
    if (open?.isUnsaved()) {
      if (active.value && placeOf(next) === placeOf(active.value)) return
      if (!(await mayDiscard(next))) return
      open.clear()
    }
    active.value = { ...next, autofocus: true }
    if (next.edited) editing()
  }
  /** The focus may still be on the button, or gone with the form. */
  function endWriting() {
    active.value = undefined
    ended()
  }

  watch(
    comments,
    list => {
      const { edited: changing } = active.value ?? {}
      // An administrator has deleted it. What she was making of it stays until she gives it up.
      if (changing && !list.some(one => sameId(one.ID, changing.ID)) && !form()?.isUnsaved()) endWriting()
      if (active.value) return
      const edited = list.find(one => isBy(one, user.get()?.ID) && api().draftOf({ edited: one.ID }).isThere())
      const answered = list.find(one => api().draftOf({ reply: one.ID }).isThere())
      if (edited) active.value = { edited }
      else if (answered) active.value = { reply: answered.ID }
    },
    { immediate: true },
  )

  return {
    endWriting,
    change: (edited: CommentRecord) => write({ edited }),
    replyTo({ ID, isReplyTo, createrID }: CommentRecord) {
      const name = people.fromName(createrID || null)
      // An answer to an answer stands beside it, and names whom it means.
      const start = isReplyTo && createrID && name ? mentionOf({ ID: createrID, name }) : undefined
      return write({ reply: isReplyTo || ID, start })
    },
  }
}
