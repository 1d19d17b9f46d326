import { lang } from '@/i18n/lang.ts'
import { mdiLightbulbOnOutline } from '@mdi/js'
import type { ModuleKind } from '../moduleKind.ts'

export const tipsKind: ModuleKind<'tippUpdate'> = {
  heading: ({ type }) => (type === 'tipps' ? lang.t('Tips', 'dashboard') : lang.t('News about the app', 'home')),
  icon: () => mdiLightbulbOnOutline,
}
