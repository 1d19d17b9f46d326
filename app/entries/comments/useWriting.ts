import { people } from '@/core/people/people.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { CommentRecord } from '@api/entries/comments.ts'
import { watch, type Ref, type ShallowRef } from 'vue'
import { isBy, type WritingPosition } from './commentRows.ts'
import type { CommentApi } from './commentsApi.ts'
import { mentionOf } from './commentText.ts'

export interface Writing extends WritingPosition {
  start?: string
  autofocus?: boolean
}

interface WritingContext {
  comments: Readonly<Ref<CommentRecord[]>>
  api: () => CommentApi
  /** Returns the open comment form, if any. */
  form: () => { isUnsaved(): boolean; clear(): void } | undefined
  /** Called when the user starts editing a comment. Reloads it, since it may have been edited on another device. */
  editing(): void
  ended(): void
}

const keyOf = ({ edited, reply, start }: Writing) => [edited?.ID, reply, start].join()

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

/**
 * Manages the form for answering or editing a comment, of which only one is open at a time. Unfinished drafts are
 * opened again automatically.
 */
export function useWriting(active: ShallowRef<Writing | undefined>, place: WritingContext) {
  const { comments, api, form, editing, ended } = place

  /** Replaces the open form. Asks first if it contains unsaved text. */
  async function openForm(next: Writing) {
    const open = form()
    if (open?.isUnsaved()) {
      if (active.value && keyOf(next) === keyOf(active.value)) return
      if (!(await mayDiscard(next))) return
      open.clear()
    }
    active.value = { ...next, autofocus: true }
    if (next.edited) editing()
  }
  /**
   * Closes the comment form. Calls `ended()` itself, since there is no blur event if the form is removed while its
   * button has the focus.
   */
  function endWriting() {
    active.value = undefined
    ended()
  }

  watch(
    comments,
    list => {
      const { edited: changing } = active.value ?? {}
      // Close the form if its comment was deleted, for example by an administrator. An unsaved edit stays open until
      // the user discards it.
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
    change: (edited: CommentRecord) => openForm({ edited }),
    replyTo({ ID, isReplyTo, createrID }: CommentRecord) {
      const name = people.fromName(createrID || null)
      // Answers to an answer are shown at the same level, so begin with a mention of its author.
      const start = isReplyTo && createrID && name ? mentionOf({ ID: createrID, name }) : undefined
      return openForm({ reply: isReplyTo || ID, start })
    },
  }
}
