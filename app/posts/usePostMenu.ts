import { events } from '@/core/events.ts'
import { getAreaURL } from '@/core/org/entryTypes.ts'
import { router } from '@/core/pages/router.ts'
import { hasValue } from '@/core/text.ts'
import { announceItems } from '@/entries/announcements/announceItems.ts'
import { threadOf } from '@/entries/comments/commentRows.ts'
import { commentsApi } from '@/entries/comments/commentsApi.ts'
import { memorizeItems } from '@/entries/memorized/memorizeItems.ts'
import { pdfModal } from '@/entries/reports/pdfModal.ts'
import { useMuting } from '@/entries/useMuting.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import { postRules, postFormatOf, type PostAnswer, type PostKind, type PostRecord } from '@api/posts/posts.ts'
import {
  mdiArchiveArrowDownOutline,
  mdiArchiveArrowUpOutline,
  mdiCommentOffOutline,
  mdiCommentTextOutline,
  mdiEmailMarkAsUnread,
  mdiFilePdfBox,
  mdiPencilOutline,
  mdiPoll,
  mdiShieldAccountOutline,
  mdiTrashCanOutline,
} from '@mdi/js'
import { computed, type ComputedRef, type Ref } from 'vue'
import { postKinds } from './postKinds.ts'
import { deletePost, markPost } from './postActions.ts'

interface MenuContext {
  kind: PostKind
  post: Readonly<Ref<PostRecord | undefined>>
  rights: ComputedRef<PostAnswer['currentUserRights']>
  reload(background?: boolean): unknown
  /** Returns to the list. */
  leave(): unknown
}

/** Returns what the menu of a post can do. A second tap has no effect until an action has ended. */
function useMenuActions({ kind, reload, leave }: Pick<MenuContext, 'kind' | 'reload' | 'leave'>) {
  const { path } = postFormatOf(kind)
  const { run } = useBusy()
  return {
    edit: (post: PostRecord) => router.push(`${getAreaURL(kind)}/edit/${post.ID}`),

    markUnread: (post: PostRecord) =>
      run(async () => {
        await markPost(kind, 'markUnread', post)
        events.emit('itemUpdated', { item: { ...post, new: '1' } })
        leave()
      }),

    /** Moves the post into the user's archive, or out of it. */
    archive: (post: PostRecord, isArchived: boolean) =>
      run(async () => {
        await markPost(kind, isArchived ? 'archive' : 'unarchive', post)
        events.emit('itemRemoved', { item: post })
        leave()
      }),

    openComments: ({ ID, quorlID }: PostRecord, isOpen: boolean) =>
      run(async () => {
        const api = commentsApi.getApi(path, { subjectID: ID, quorlID })
        await (isOpen ? api.openComments() : api.closeComments())
        await reload(true)
      }),

    createPoll({ ID, quorlID }: PostRecord) {
      const dialog = openDialog(() => import('./polls/PollModal.vue'), { subject: { kind, ID, quorlID } })
      return dialog.result.then(
        () => reload(true),
        () => undefined,
      )
    },

    print: ({ ID, quorlID }: PostRecord) => pdfModal.open({ kind, quorlID, path: `${path}/pdf/${ID}` }),

    showRights: ({ ID }: PostRecord) =>
      openDialog(() => import('./RightsModal.vue'), { path: `${path}.json/${ID}/rights` }),

    /** Deletes the post after confirmation. */
    async remove(post: PostRecord) {
      const isConfirmed = await confirmModal.askToDelete({
        headline: lang.t('Delete "%title"?', 'news', { '%title': post.title }),
        text: postKinds[kind]().deletion,
      })
      if (!isConfirmed) return
      await run(async () => {
        await deletePost(kind, post)
        events.emit('itemRemoved', { item: post })
        leave()
      })
    },
  }
}

/** Returns the menu of a post's page, and the users who have muted the post. */
export function usePostMenu({ kind, post, rights, reload, leave }: MenuContext) {
  const { path, hasArchive } = postFormatOf(kind)
  const actions = useMenuActions({ kind, reload, leave })

  const muting = useMuting(
    () => {
      const { ID, roles } = post.value ?? {}
      if (!ID || !roles) return undefined
      return {
        path,
        name: { id: ID },
        roles,
        canMute: Boolean(rights.value?.ignore),
        isOnlyRead: !postRules[kind].needsRecipients,
      }
    },
    () => reload(true),
  )

  function archiveItem(current: PostRecord): MoreItem {
    if (current.hasArchived) {
      return {
        text: lang.t('Unarchive', 'news'),
        icon: mdiArchiveArrowUpOutline,
        run: () => actions.archive(current, false),
      }
    }
    return {
      text: lang.t('Archive', 'news'),
      icon: mdiArchiveArrowDownOutline,
      run: () => actions.archive(current, true),
    }
  }

  function commentsItem(current: PostRecord): MoreItem {
    const isOpen = hasValue(threadOf(current.commentPool, 'STANDARD')?.open ?? true)
    return {
      text: isOpen ? lang.t('Close comments', 'news') : lang.t('Open comments', 'news'),
      icon: isOpen ? mdiCommentOffOutline : mdiCommentTextOutline,
      run: () => actions.openComments(current, !isOpen),
    }
  }

  const items = computed((): MoreItem[] => {
    const current = post.value
    if (!current) return []
    const { edit: mayEdit, close: mayManage, extract: mayPrint, delete: mayDelete } = rights.value ?? {}
    // Posts that have ended are in everybody's archive, and can't be taken out of it.
    const canArchive = hasArchive && !current.hasEnded
    const offeredItems = [
      mayEdit && { text: lang.t('Edit', 'tasks'), icon: mdiPencilOutline, run: () => actions.edit(current) },
      { text: lang.t('Mark unread', 'news'), icon: mdiEmailMarkAsUnread, run: () => actions.markUnread(current) },
      canArchive && archiveItem(current),
      ...memorizeItems(kind, current),
      ...announceItems(current),
      mayManage &&
        !current.poll && { text: lang.t('Add a poll', 'poll'), icon: mdiPoll, run: () => actions.createPoll(current) },
      ...muting.items.value,
      mayPrint && {
        text: lang.t('Create PDF / Print', 'news'),
        icon: mdiFilePdfBox,
        run: () => actions.print(current),
      },
      mayManage && commentsItem(current),
      mayManage && {
        text: lang.t('Permissions', 'news'),
        icon: mdiShieldAccountOutline,
        run: () => actions.showRights(current),
      },
      mayDelete && {
        text: lang.t('Delete', 'tasks'),
        icon: mdiTrashCanOutline,
        danger: true,
        run: () => actions.remove(current),
      },
    ]
    return offeredItems.filter(item => Boolean(item)) as MoreItem[]
  })

  return { items, mutedBy: muting.mutedBy }
}
