const usages: Record<string, string> = {
  'aria-label': 'only read aloud',
  alt: 'only read aloud',
  placeholder: 'hint in a field',
  hint: 'hint below a field',
  headline: 'heading',
  title: 'heading',
  label: 'label',
  yes: 'button',
  no: 'button',
}

/**
 * Guesses how the app shows a text, such as on a button, from the code before it. Translators have to keep buttons
 * short.
 */
export function usageOf(before: string): string {
  const [, tag = '', attributes = ''] = /<([a-z][\w-]*)((?:[^<]|<(?![a-z/]))*)$/.exec(before.slice(-1500)) ?? []
  const [, attribute] = /([\w-]+)="[^"]*$/.exec(attributes) ?? []
  if (attribute === 'label' && tag === 'q-btn') return 'button'
  const [, property] = /\b(\w+)(?::| =) [^,;{}]*$/.exec(before.slice(-80)) ?? []
  return usages[attribute ?? property ?? ''] ?? ''
}
