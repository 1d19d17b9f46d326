import { entryType, getAreaURL } from '@/core/org/entryTypes.ts'
import { quorls } from '@/core/org/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { range } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import { addedTools, moduleName } from '@/ui/layout/sideMenu.ts'

const customTools = () => Object.values(quorls.getTmTools() ?? {})

/** Options for the start page. */
export function startPages(): FieldOption<string | null>[] {
  const modules = membership.getModules().filter(key => getAreaURL(key) !== '/home')
  const otherMenuItems = addedTools.flatMap(entries => entries())
  return [
    { value: null, label: lang.t('Default', 'user') },
    { value: 'home', label: lang.t('Home', 'user') },
    ...modules.map(key => ({ value: key, label: moduleName(key) })),
    ...customTools().map(({ key, name }) => ({ value: key, label: name })),
    ...otherMenuItems.map(({ url, title }) => ({ value: url, label: title })),
  ]
}

/** Options for the automatic logout, in minutes without input. */
export const logoutTimes = (): FieldOption<string>[] => [
  { value: '-1', label: lang.t('never', 'user') },
  ...[2, 5, 10, 15, 30].map(count => ({
    value: String(count),
    label: lang.tn('1 minute', '%number minutes', count, 'tasks', { '%number': count }),
  })),
  ...range(1, 8).map(count => ({
    value: String(count * 60),
    label: lang.tn('1 hour', '%number hours', count, 'tasks', { '%number': count }),
  })),
]

/** Options for locking external users out of modules. All custom tools share one lock. */
export function lockOptions(products: string[] = []): FieldOption<string>[] {
  const options: FieldOption<string>[] = []
  for (const module of membership.getModules()) {
    const lock = entryType(module)?.exclusion
    if (lock && module !== 'ppm') options.push({ value: lock, label: moduleName(module) })
  }
  const toolNames = customTools().map(({ name }) => name)
  if (toolNames.length) options.push({ value: 'noGlitch', label: lang.list(toolNames) })
  if (products.includes('market')) options.push({ value: 'noMarket', label: lang.t('Market place', 'header') })
  options.push({ value: 'noMembers', label: lang.t('Members', 'header') })
  return options
}
