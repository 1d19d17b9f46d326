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

/** Identifies an edit or a reply, to find out whether its form is already open. */
const keyOf = ({ edited, reply, start }: Writing) => [edited?.ID, reply, start].join()

/** Asks whether to discard the unsaved comment to write the `next` one. */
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
    const openedForm = form()
    if (openedForm?.isUnsaved()) {
      const isAlreadyOpen = active.value && keyOf(next) === keyOf(active.value)
      if (isAlreadyOpen || !(await mayDiscard(next))) return
      openedForm.clear()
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

  /**
   * Closes the form if its comment was deleted, for example by an administrator. An unsaved edit stays open until the
   * user discards it.
   */
  function closeIfDeleted() {
    const edited = active.value?.edited
    if (!edited || form()?.isUnsaved()) return
    const isDeleted = !comments.value.some(({ ID }) => sameId(ID, edited.ID))
    if (isDeleted) endWriting()
  }
  /** Opens the first draft on this device, those of edits before those of replies. */
  function openDraft() {
    const ownComments = comments.value.filter(comment => isBy(comment, user.get()?.ID))
    const edited = ownComments.find(({ ID }) => api().draftOf({ edited: ID }).isThere())
    if (edited) {
      active.value = { edited }
      return
    }
    const answered = comments.value.find(({ ID }) => api().draftOf({ reply: ID }).isThere())
    if (answered) active.value = { reply: answered.ID }
  }
  watch(
    comments,
    () => {
      closeIfDeleted()
      if (!active.value) openDraft()
    },
    { immediate: true },
  )

  return {
    endWriting,
    change: (edited: CommentRecord) => openForm({ edited }),
    replyTo({ ID, isReplyTo, createrID }: CommentRecord) {
      if (!isReplyTo) return openForm({ reply: ID })
      // Answers to an answer are shown at the same level, so begin with a mention of its author.
      const name = people.fromName(createrID || null)
      const start = createrID && name ? mentionOf({ ID: createrID, name }) : undefined
      return openForm({ reply: isReplyTo, start })
    },
  }
}
