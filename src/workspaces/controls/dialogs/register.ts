/*
 * Ties the two lists and the drawing properties to their commands.
 */
import { addActions } from '../core';
import './dialogs.css';
import { ctBom, ctIO } from './lists';
import { ctProps } from './properties';

// The arrow keeps arguments of the caller out of ctIO, whose parameter is the list of moved
// devices.
addActions({ ct_io: () => ctIO(), ct_bom: ctBom, ct_props: ctProps });
