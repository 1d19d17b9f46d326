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

export function usePostMenu({ kind, post, rights, reload, leave }: MenuContext) {
  const { path, hasArchive } = postFormatOf(kind)
  const { run } = useBusy()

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

  /** Items that only concern the user's own view: mark as unread, and archive. */
  const ownViewItems = (one: PostRecord): MoreItem[] => [
    {
      text: lang.t('Mark unread', 'news'),
      icon: mdiEmailMarkAsUnread,
      run: () =>
        run(async () => {
          await markPost(kind, 'markUnread', one)
          events.emit('itemUpdated', { item: { ...one, new: '1' } })
          leave()
        }),
    },
    ...(hasArchive && !one.hasEnded
      ? [
          {
            text: one.hasArchived ? lang.t('Unarchive', 'news') : lang.t('Archive', 'news'),
            icon: one.hasArchived ? mdiArchiveArrowUpOutline : mdiArchiveArrowDownOutline,
            run: () =>
              run(async () => {
                await markPost(kind, one.hasArchived ? 'unarchive' : 'archive', one)
                events.emit('itemRemoved', { item: one })
                leave()
              }),
          },
        ]
      : []),
  ]

  function comments({ ID, quorlID, commentPool }: PostRecord): MoreItem[] {
    if (!rights.value?.close) return []
    const isOpen = hasValue(threadOf(commentPool, 'STANDARD')?.open ?? true)
    const api = commentsApi.getApi(path, { subjectID: ID, quorlID })
    return [
      {
        text: isOpen ? lang.t('Close comments', 'news') : lang.t('Open comments', 'news'),
        icon: isOpen ? mdiCommentOffOutline : mdiCommentTextOutline,
        run: () =>
          run(async () => {
            await (isOpen ? api.closeComments() : api.openComments())
            await reload(true)
          }),
      },
    ]
  }

  const createPoll = ({ ID, quorlID }: PostRecord) =>
    openDialog(() => import('./polls/PollModal.vue'), { subject: { kind, ID, quorlID } }).result.then(
      () => reload(true),
      () => undefined,
    )
  const print = ({ ID, quorlID }: PostRecord) => pdfModal.open({ kind, quorlID, path: `${path}/pdf/${ID}` })

  async function remove(one: PostRecord) {
    const agreed = await confirmModal.askToDelete({
      headline: lang.t('Delete "%title"?', 'news', { '%title': one.title }),
      text: postKinds[kind]().deletion,
    })
    if (!agreed) return
    await run(async () => {
      await deletePost(kind, one)
      events.emit('itemRemoved', { item: one })
      leave()
    })
  }

  const items = computed((): MoreItem[] => {
    const one = post.value
    const { edit, close: publishes, extract, delete: mayDelete } = rights.value ?? {}
    if (!one) return []
    return [
      edit && {
        text: lang.t('Edit', 'tasks'),
        icon: mdiPencilOutline,
        run: () => router.push(`${getAreaURL(kind)}/edit/${one.ID}`),
      },
      ...ownViewItems(one),
      ...memorizeItems(kind, one),
      ...announceItems(one),
      publishes && !one.poll && { text: lang.t('Add a poll', 'poll'), icon: mdiPoll, run: () => createPoll(one) },
      ...muting.items.value,
      extract && { text: lang.t('Create PDF / Print', 'news'), icon: mdiFilePdfBox, run: () => print(one) },
      ...comments(one),
      publishes && {
        text: lang.t('Who may do what', 'news'),
        icon: mdiShieldAccountOutline,
        run: () => openDialog(() => import('./RightsModal.vue'), { path: `${path}.json/${one.ID}/rights` }),
      },
      mayDelete && {
        text: lang.t('Delete', 'tasks'),
        icon: mdiTrashCanOutline,
        danger: true,
        run: () => remove(one),
      },
    ].filter(item => Boolean(item)) as MoreItem[]
  })

  return { items, mutedBy: muting.mutedBy }
}
