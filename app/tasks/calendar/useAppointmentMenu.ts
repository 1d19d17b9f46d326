import { jsonToRecipients, userIsInRecipients } from '@/core/people/recipients.ts'
import { router } from '@/core/pages/router.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { threadOf } from '@/entries/comments/commentRows.ts'
import { commentsApi } from '@/entries/comments/commentsApi.ts'
import { announceItems } from '@/entries/announcements/announceItems.ts'
import { memorizeItems } from '@/entries/memorized/memorizeItems.ts'
import { pdfModal } from '@/entries/reports/pdfModal.ts'
import { lang } from '@/i18n/lang.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { CalendarEvent } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'
import { memorizedWord, noticeWord } from '@api/house/entryTypes.ts'
import {
  mdiBellOffOutline,
  mdiBellOutline,
  mdiCommentOffOutline,
  mdiCommentOutline,
  mdiFilePdfBox,
  mdiPencilOutline,
  mdiTrashCanOutline,
} from '@mdi/js'
import { computed, type ShallowRef } from 'vue'
import { askWhichDays } from '../editEntry.ts'
import { repeats } from '../repeatText.ts'
import { useOwnRoles } from './useOwnRoles.ts'
import { deleteAppointment } from './deleteAppointment.ts'

interface Place {
  event: Readonly<ShallowRef<CalendarEvent | undefined>>
  me: Id
  show(event: CalendarEvent): void
  reload(background: boolean): unknown
  /** Leads away from an appointment that is gone. */
  leave(): unknown
}

/** Leads to the form. Of a repeated one it is asked first whether only this day is meant. */
async function edit(event: CalendarEvent) {
  const isRepeated = repeats(event)
  const question = lang.t('Which appointments do you want to edit?', 'calendar')
  const editMode = isRepeated ? await askWhichDays(question) : undefined
  if (isRepeated && !editMode) return
  void router.push(`/calendar/edit/${event.taskID}/${event.dayID}${editMode ? `/${editMode}` : ''}`)
}

const print = ({ quorlID, taskID, dayID }: CalendarEvent) =>
  pdfModal.open({
    kind: 'appointment',
    quorlID,
    path: 'calendar2/showCalendarEventPDFVersion',
    body: { taskID, dayID },
  })

const isOpen = ({ commentPool }: CalendarEvent) => hasValue(threadOf(commentPool, 'STANDARD')?.open ?? true)

/** What can be done with an appointment besides answering. */
export function useAppointmentMenu({ event, me, show, reload, leave }: Place) {
  const { has, ignore, observe } = useOwnRoles(event, show, 'calendar2')

  /** Whoever is asked to come, or wrote it, hears of it anyway. */
  const isInvolved = ({ roles, createrID, recipients }: CalendarEvent) =>
    Boolean(roles[me]?.length) ||
    sameId(createrID, me) ||
    Array.isArray(recipients) ||
    userIsInRecipients(me, jsonToRecipients(recipients))

  async function remove(one: CalendarEvent) {
    if (await deleteAppointment(one)) leave()
  }
  async function switchComments(one: CalendarEvent) {
    const { taskID, dayID, quorlID } = one
    const api = commentsApi.getApi('calendar', { taskID, dayID, quorlID })
    await (isOpen(one) ? api.closeComments() : api.openComments()).catch(errorHandler.errorMessage)
    void reload(true)
  }

  return computed((): MoreItem[] => {
    const one = event.value
    if (!one) return []
    const { edit: mayEdit, delete: mayDelete, ignore: mayIgnore, close: mayClose } = one.rights
    const isIgnored = has('IGNORER')
    return [
      ...(mayEdit ? [{ text: lang.t('Edit', 'calendar'), icon: mdiPencilOutline, run: () => edit(one) }] : []),
      ...memorizeItems(memorizedWord(one), one),
      ...announceItems({ ...one, itemType: noticeWord(one) }),
      ...(mayIgnore && isIgnored
        ? [{ text: lang.t('Enable notifications', 'calendar'), icon: mdiBellOutline, run: () => ignore(false) }]
        : []),
      ...(mayIgnore && !isIgnored && isInvolved(one)
        ? [{ text: lang.t('Disable notifications', 'calendar'), icon: mdiBellOffOutline, run: () => ignore(true) }]
        : []),
      ...(isInvolved(one) ? [] : [{ text: lang.t('Observe', 'tasks'), icon: mdiBellOutline, run: observe }]),
      { text: lang.t('Create PDF / Print', 'calendar'), icon: mdiFilePdfBox, run: () => print(one) },
      ...(mayClose
        ? [
            {
              text: isOpen(one) ? lang.t('Close comments', 'news') : lang.t('Open comments', 'news'),
              icon: isOpen(one) ? mdiCommentOffOutline : mdiCommentOutline,
              run: () => switchComments(one),
            },
          ]
        : []),
      ...(mayDelete
        ? [{ text: lang.t('Delete', 'calendar'), icon: mdiTrashCanOutline, danger: true, run: () => remove(one) }]
        : []),
    ]
  })
}
