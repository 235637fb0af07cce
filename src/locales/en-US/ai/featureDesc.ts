/**
 * Gives a one-sentence description per feature code, under the same keys as ai/feature except
 * TEST, which has a label there but no description here.
 */
export default {
  CHAT: 'Asks about business data in plain words',
  EXTRACT: 'Reads documents, pictures and text into forms',
  CLEANSE: 'Finds duplicates, irregular and missing values in master data',
  REPORT: 'Writes weekly and monthly reports and explains alerts',
}
