import { join } from 'node:path'

/** Fonts for PDF files: the common Chinese characters, Latin and Greek letters (see `fonts/cut.py`). */
export const REGULAR_FONT = join(import.meta.dirname, 'fonts/NotoSansSC-Regular.otf')
export const BOLD_FONT = join(import.meta.dirname, 'fonts/NotoSansSC-Bold.otf')
