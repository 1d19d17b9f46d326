import { lang } from '@/i18n/lang.ts'
import { mdiAccountCircleOutline } from '@mdi/js'
import type { ModuleKind } from '../moduleKind.ts'

export const homeKind: ModuleKind<'home'> = {
  heading: () => lang.t('Profile', 'user'),
  icon: () => mdiAccountCircleOutline,
}
