import { lang } from '@/i18n/lang.ts'
import { mdiBullhornOutline } from '@mdi/js'
import type { ModuleKind } from '../moduleKind.ts'

export const announcementsKind: ModuleKind<'announcements'> = {
  heading: () => lang.t('Important', 'dashboard'),
  icon: () => mdiBullhornOutline,
}
