import {
  mdiAccountArrowRightOutline,
  mdiBellRingOutline,
  mdiCancel,
  mdiCheck,
  mdiCheckAll,
  mdiHandBackRightOutline,
  mdiPencilOutline,
  mdiProgressWrench,
  mdiRestore,
} from '@mdi/js'

const icons: Record<string, string> = {
  accept: mdiHandBackRightOutline,
  cancel: mdiCancel,
  dispatch: mdiAccountArrowRightOutline,
  dispatchWithChanges: mdiPencilOutline,
  do: mdiCheck,
  finish: mdiCheckAll,
  markDone: mdiCheck,
  process: mdiProgressWrench,
  regress: mdiRestore,
  remind: mdiBellRingOutline,
  remindAll: mdiBellRingOutline,
  reopen: mdiRestore,
  submitResult: mdiCheck,
}

export const actionIcon = (name: string) => icons[name] ?? mdiCheck
