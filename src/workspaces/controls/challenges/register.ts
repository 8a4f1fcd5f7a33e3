import { addActions } from '../core';
import { mcChallenges, mcCheck } from './windows';

addActions({ mc_challenges: mcChallenges, mc_check: mcCheck });
