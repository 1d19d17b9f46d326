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
import { savedItemTypeOf, notificationTypeOf } from '@api/org/entryTypes.ts'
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
import { chooseEditMode } from '../editEntry.ts'
import { isRepeating } from '../repeatText.ts'
import { useOwnRoles } from './useOwnRoles.ts'
import { deleteAppointment } from './deleteAppointment.ts'

interface MenuContext {
  event: Readonly<ShallowRef<CalendarEvent | undefined>>
  me: Id
  show(event: CalendarEvent): void
  reload(background: boolean): unknown
  /** Leaves the page of a deleted appointment. */
  leave(): unknown
}

/** Opens the form to edit an appointment. For a series, asks first whether to edit only this occurrence. */
async function edit(event: CalendarEvent) {
  const formUrl = `/calendar/edit/${event.taskID}/${event.dayID}`
  if (!isRepeating(event)) {
    void router.push(formUrl)
    return
  }
  const editMode = await chooseEditMode(lang.t('Which appointments do you want to edit?', 'calendar'))
  if (editMode) void router.push(`${formUrl}/${editMode}`)
}

const print = ({ quorlID, taskID, dayID }: CalendarEvent) =>
  pdfModal.open({
    kind: 'appointment',
    quorlID,
    path: 'calendar2/showCalendarEventPDFVersion',
    body: { taskID, dayID },
  })

const areCommentsOpen = ({ commentPool }: CalendarEvent) => hasValue(threadOf(commentPool, 'STANDARD')?.open ?? true)

/** Returns the menu of an appointment: all actions except responding to the invitation. */
export function useAppointmentMenu({ event, me, show, reload, leave }: MenuContext) {
  const { has, ignore, observe } = useOwnRoles(event, show, 'calendar2')

  /** Whether the user is the author or a participant. These are notified without observing the appointment. */
  const isInvolved = ({ roles, createrID, recipients }: CalendarEvent) =>
    Boolean(roles[me]?.length) ||
    sameId(createrID, me) ||
    Array.isArray(recipients) ||
    userIsInRecipients(me, jsonToRecipients(recipients))

  async function remove(appointment: CalendarEvent) {
    if (await deleteAppointment(appointment)) leave()
  }
  async function switchComments(appointment: CalendarEvent) {
    const { taskID, dayID, quorlID } = appointment
    const api = commentsApi.getApi('calendar', { taskID, dayID, quorlID })
    await (areCommentsOpen(appointment) ? api.closeComments() : api.openComments()).catch(errorHandler.errorMessage)
    void reload(true)
  }

  return computed((): MoreItem[] => {
    const appointment = event.value
    if (!appointment) return []
    const { rights } = appointment
    const items: MoreItem[] = []

    if (rights.edit) {
      items.push({ text: lang.t('Edit', 'calendar'), icon: mdiPencilOutline, run: () => edit(appointment) })
    }
    items.push(
      ...memorizeItems(savedItemTypeOf(appointment), appointment),
      ...announceItems({ ...appointment, itemType: notificationTypeOf(appointment) }),
    )

    const isMuted = has('IGNORER')
    const isNotified = isInvolved(appointment)
    if (rights.ignore && isMuted) {
      items.push({ text: lang.t('Enable notifications', 'calendar'), icon: mdiBellOutline, run: () => ignore(false) })
    }
    if (rights.ignore && !isMuted && isNotified) {
      items.push({
        text: lang.t('Disable notifications', 'calendar'),
        icon: mdiBellOffOutline,
        run: () => ignore(true),
      })
    }
    if (!isNotified) items.push({ text: lang.t('Observe', 'tasks'), icon: mdiBellOutline, run: observe })

    items.push({ text: lang.t('Create PDF / Print', 'calendar'), icon: mdiFilePdfBox, run: () => print(appointment) })
    if (rights.close) {
      items.push({
        text: areCommentsOpen(appointment) ? lang.t('Close comments', 'news') : lang.t('Open comments', 'news'),
        icon: areCommentsOpen(appointment) ? mdiCommentOffOutline : mdiCommentOutline,
        run: () => switchComments(appointment),
      })
    }
    if (rights.delete) {
      items.push({
        text: lang.t('Delete', 'calendar'),
        icon: mdiTrashCanOutline,
        danger: true,
        run: () => remove(appointment),
      })
    }
    return items
  })
}
