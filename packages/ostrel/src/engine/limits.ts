const MIB = 1024 * 1024

/** The service takes no larger attachment. */
export const FILE_BYTES = 100 * MIB
/** What is larger isn't shown as a picture, but as a file. */
export const PICTURE_BYTES = 20 * MIB
/** A file that is shown as text. */
export const TEXT_BYTES = MIB

/** What may be on its way at the same time. */
export const WAITING_FILES = 8
export const WAITING_BYTES = 128 * MIB

/** Of pictures and videos, in points. */
export const LONGEST_SIDE = 16_384
export const LARGEST_AREA = 40_000_000
/** Of sounds and videos, in seconds. */
export const LONGEST_PLAY = 86_400
