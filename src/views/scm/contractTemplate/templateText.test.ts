/*
 * Checks what makes a contract template invalid and how a variable is inserted into its text. Both
 * parts start from the same valid template and change just the fields a case needs. Expected
 * messages are built with translate, so the cases name message keys and not wording.
 */
import { describe, expect, it } from 'vitest'
import type { ContractTemplateFields } from '@/api/scm/contractTemplate'
import { translate } from '@/utils/i18n'
import { insertVariable, templateFault, type Cursor } from './templateText'

/**
 * Two variables suffice: an ordinary one, and items, which has rules of its own.
 */
const variables = ['contractNo', 'items'].map((key) => ({ key, group: 'contract' }))
const template = (fields: Partial<ContractTemplateFields>): ContractTemplateFields => ({
  name: 'Supply',
  kind: 'PURCHASE',
  theme: 'standard',
  title: 'Contract',
  content: 'Text',
  footer: '',
  fontSize: 11,
  margin: 20,
  enabled: true,
  ...fields,
})

describe('templateFault', () => {
  // The first row is valid at the edges: a footer of exactly 2000 characters, and items with
  // blanks around it on its line. The last two rows hold two faults, and show that title is
  // searched before content and content before footer.
  it.each<[Partial<ContractTemplateFields>, string | undefined]>([
    [{ content: 'a {{ contractNo }}\n  {{ items }} \nb', footer: 'x'.repeat(2000) }, undefined],
    [{ title: ' ' }, 'required'],
    [{ margin: null }, 'required'],
    [{ footer: 'x'.repeat(2001) }, 'tooLong'],
    [{ content: 'a {{items}}' }, 'itemsPosition'],
    [{ content: '{{items}}\n{{items}}' }, 'itemsPosition'],
    [{ footer: '{{items}}' }, 'itemsPosition'],
    [{ content: '{{ContractNo}}', footer: '}}' }, 'unknownVariable'],
    [{ title: '{{contract-no}}', content: '{{ContractNo}}' }, 'malformedVariable'],
  ])('%j', (fields, fault) => {
    // A case without a fault expects undefined. The key matters for the unknown variable, whose
    // message names it.
    expect(templateFault(template(fields), variables)).toBe(
      fault && translate(`contractTemplate.${fault}`, { key: 'ContractNo' }),
    )
  })
})

describe('insertVariable', () => {
  // The first case replaces the selected "ex" of "Text". At the start of the text, items needs a
  // line break after it only. From the title it moves to the end of the content, on a line of its
  // own.
  it.each<[string, Cursor, string]>([
    ['contractNo', { field: 'content', range: [1, 3] }, 'T{{contractNo}}t'],
    ['items', { field: 'content', range: [0, 0] }, '{{items}}\nText'],
    ['items', { field: 'title', range: [1, 1] }, 'Text\n{{items}}\n'],
  ])('puts %s at %j', (key, cursor, content) => {
    const edited = template({})
    insertVariable(edited, key, cursor)
    // Comparing the whole template also proves that no other field has changed.
    expect(edited).toEqual(template({ content }))
  })

  it('refuses a second table and a text that would be too long', () => {
    // The title has room for 10 more characters, but {{contractNo}} takes 14.
    const full = { content: '{{ items }}', title: 'x'.repeat(190) }
    const edited = template(full)
    expect(insertVariable(edited, 'items', { field: 'content' })).toBe(
      translate('contractTemplate.itemsPosition'),
    )
    expect(insertVariable(edited, 'contractNo', { field: 'title' })).toBe(
      translate('contractTemplate.tooLong'),
    )
    // A refused insertion leaves the template as it was.
    expect(edited).toEqual(template(full))
  })
})
