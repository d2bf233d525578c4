#!/usr/bin/env python3
"""Translations keep the gaps of their English texts."""
import sys

import pack_languages

faults = pack_languages.check()
print("\n".join(faults) or "every translation keeps its gaps")
sys.exit(bool(faults))
