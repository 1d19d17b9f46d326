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
export function usageOf(codeBefore: string): string {
  // In a template, such as `<q-btn flat :label="`.
  const [, tag = '', attributes = ''] = /<([a-z][\w-]*)((?:[^<]|<(?![a-z/]))*)$/.exec(codeBefore.slice(-1500)) ?? []
  const [, attribute] = /([\w-]+)="[^"]*$/.exec(attributes) ?? []
  if (attribute === 'label' && tag === 'q-btn') return 'button'
  // In a script, such as `headline: ` or `const label = `.
  const [, property] = /\b(\w+)(?::| =) [^,;{}]*$/.exec(codeBefore.slice(-80)) ?? []
  return usages[attribute ?? property ?? ''] ?? ''
}
