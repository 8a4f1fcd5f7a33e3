/*
 * Takes the version from the JSON file, typed as plain text.
 */
import { version } from '../../version.json';

export const APP_VERSION: string = version;
