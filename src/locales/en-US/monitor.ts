/**
 * Empty table of the monitor module; its login log texts stand in the folder.
 */
export default {}
